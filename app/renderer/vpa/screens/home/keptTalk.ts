import { watch } from 'vue'
import { fieldsOf, isRecord, textOf } from '#common/json'
import { getChatId, setChatId } from '../../facade/conversation'
import { __shared } from '../../shared'
import { useInput } from '../../store/input'
import { type KeptMessages, useMsgList } from '../../store/messages'
import type { DigitalRobot } from '../../types'
import { keptHere } from '../../util/keptHere'

/**
 * Another chat takes the place of this page, which is loaded anew when the user comes back. The talk then goes on where it
 * stood, with the same assistant. Tells whether there was one.
 */
export function useKeptTalk(): boolean {
  const messages = useMsgList()
  const input = useInput()
  const place = keptHere('talk')

  const { talk, chatId, robot, mode } = fieldsOf(place.get())
  const isKept = isRecord(talk)
  if (isKept) {
    messages.restore(talk as unknown as KeptMessages)
    setChatId(textOf(chatId))
    input.robot = __shared.robot = robot as DigitalRobot
    input.mode = mode === 'keyboard' ? mode : 'mic'
  }
  watch(
    () => [messages.list, messages.meta, messages.btnStatus, input.robot, input.mode],
    () => {
      const talk = messages.kept()
      if (messages.hasTalk) place.set({ talk, chatId: getChatId(), robot: input.robot, mode: input.mode })
      else place.remove()
    },
  )
  return isKept
}
