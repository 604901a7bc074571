import { watch } from 'vue'
import { fieldsOf, fromJson, isRecord, textOf } from '#common/json'
import { getChatId, setChatId } from '../../facade/conversation'
import { __shared } from '../../shared'
import { useInput } from '../../store/input'
import { type KeptMessages, useMsgList } from '../../store/messages'
import type { DigitalRobot } from '../../types'
import { keptHere } from '../../util/keptHere'

/** The page's storage has room for some five million signs, and an answer with a photograph may be longer. */
const mostOfPicture = 10_000
const afterPicture = /["'\\\s()<>&]/
/** One pattern for all of it would fail at photographs of that size. */
function withoutPhotograph(text: string) {
  const end = text.startsWith('data:image/') ? text.search(afterPicture) : 0
  return end > mostOfPicture ? text.slice(end) : text
}
const withoutPhotographs = (talk: KeptMessages) =>
  fromJson(
    JSON.stringify(talk)
      .split(/(?=data:image\/)/)
      .map(withoutPhotograph)
      .join(''),
  )
/** So many of the last entries, where that is still too much. */
const fewer = [undefined, 30, 10, 3]

/**
 * Another chat takes the place of this page, which is loaded anew when the user comes back. The talk then goes on where it
 * stood, with the same assistant. Tells whether there was one.
 *
 * What was still on its way when the page ended is not asked again: nobody knows what the service has done by then, and the
 * user decides.
 */
export function useKeptTalk(): boolean {
  const messages = useMsgList()
  const input = useInput()
  const place = keptHere('talk')

  const { talk, chatId, current, chats, robot, mode } = fieldsOf(place.get())
  const isKept = isRecord(talk)
  if (isKept) {
    messages.restore(talk as unknown as KeptMessages)
    setChatId(textOf(chatId))
    // what is pressed in an answer belongs to that one's talk
    __shared.talk = textOf(current)
    __shared.chats = fieldsOf(chats) as Record<string, string>
    input.robot = __shared.robot = robot as DigitalRobot
    input.mode = mode === 'keyboard' ? mode : 'mic'
  }

  function keep() {
    if (!messages.hasTalk) return place.remove()
    const { talk: current, chats } = __shared
    const { robot, mode } = input
    const more = { chatId: getChatId(), current, chats, robot, mode }
    const set = (talk: unknown) => place.set({ talk, ...more })
    const isKept = set(messages.kept()) || fewer.some(most => set(withoutPhotographs(messages.kept(most))))
    // an earlier state would lack what was answered since
    if (!isKept) place.remove()
  }
  watch(() => [messages.list, messages.meta, messages.btnStatus, input.robot, input.mode], keep)
  return isKept
}
