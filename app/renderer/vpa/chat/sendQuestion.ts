import { SCENE_ROBOT_AI } from '#common/assistantPage'
import { type Fields, fieldsOf, fromJson, givenFields, isRecord, recordsOf, textOf } from '#common/json'
import { htmlEscape } from '#common/text'
import { isScene } from '../environment'
import { getEA, setEA } from '../facade/conversation'
import { execEvent } from '../facade/events'
import { getLocation } from '../facade/location'
import { chat } from '../facade/requests'
import { mobileClient } from '../mobile/client'
import { pageText } from '../pageText'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'
import { usePageState } from '../store/page'
import type { AnswerItem, Question } from '../types'
import { processCallbackData } from '../util/callbacks'
import { type Addressee, addressee } from './addressee'
import { failureText } from './streams'
import { findHome } from './tenantHome'

/** The robot needs a moment to begin: that long the question stands alone. */
const pause = 100

/** What a failed answer says in the conversation. Nobody reads it aloud. */
export const errorEntry = (text = pageText(failureText)): Omit<AnswerItem, 'id'> => ({
  data: { modelID: 1, data: { modelID: 1, text: htmlEscape(text), mute: 'on' } },
})

/** The service's own words for a refusal. */
export const refusalOf = (reason: unknown): string => {
  const { message, msg } = fieldsOf(reason)
  return textOf(message) || textOf(msg) || pageText(failureText)
}

/** Attributes of all questions, of this one alone, and those that it brings itself. */
function attributesOf({ extendAttribute: given }: Question) {
  const { location } = getLocation()
  setEA('location', location, true)
  const merged = getEA()
  if (given && typeof given === 'string') return JSON.stringify({ location, ...fieldsOf(fromJson(given)) })
  if (isRecord(given)) return JSON.stringify({ ...merged, ...given })
  return given || JSON.stringify(merged)
}

function paramOf({ msg, customCollectData, ...more }: Question): Fields & { text: string } {
  return {
    text: msg,
    ...more,
    extendAttribute: undefined,
    ...(customCollectData !== undefined && {
      customCollectData: isRecord(customCollectData) ? JSON.stringify(customCollectData) : customCollectData,
    }),
  }
}

/** Something around the page answers; on a desktop nobody does. */
function raise(event: Fields) {
  const client = mobileClient()
  if (client) client.api.sendEvent({ ...event, name: textOf(event.name) })
  else useMsgList().addMsg(errorEntry(pageText('对不起，我还没有学会这项技能')))
}

/** The entries of a reply, each with what came around them. */
export function entriesOf({ responses, ...around }: Fields): Omit<AnswerItem, 'id'>[] {
  const { inContext: _context, isMock: _mock, ...origin } = around
  return recordsOf(responses).map(entry => ({
    ...entry,
    data: { ...fieldsOf(entry.data), _originInfo: origin },
  }))
}

/**
 * What the user asks goes into the conversation, and its bubble `ISay` sends it with `sendQuestion`. Refused, with a word
 * to the user, while an answer is on its way.
 */
export const sendMessage = (question: Question, to?: Addressee): boolean =>
  question.msg.trim() !== '' && useMsgList().addISay(question, to)

/** Sends a question of the list, once, to whom it was asked of. Its answers come as further entries. */
export async function sendQuestion(
  id: string,
  question: Question,
  { talk, name: _name, ...to }: Addressee = addressee(),
): Promise<void> {
  const messages = useMsgList()
  const state = usePageState()
  if (isRecord(question.sendEvent)) return raise(question.sendEvent)
  if (isRecord(question.$dev)) return messages.addMsg({ data: question.$dev })

  const param = paramOf(question)
  if (!isScene(SCENE_ROBOT_AI)) Object.assign(param, { extendAttribute: attributesOf(question) })
  messages.setMeta(id, { sent: true })
  state.isLoading = true

  const { __keepNext: card, __keepNextData } = __shared
  if (card) {
    const data = {
      modelID: 1,
      text: question.msg,
      _keepNext: card,
      vpaUIResourceID: card,
      data: __keepNextData,
    }
    return messages.addMsg({ data })
  }
  if (to.digitalCode) {
    const answer = {
      data: { modelID: 'StreamText', question: question.msg, param: { ...givenFields(to), ...param }, talk },
    }
    // whoever has begun anew meanwhile wants no answer
    const isWanted = () => messages.list.some(entry => entry.id === id)
    await Promise.all([findHome(to.tenantid), new Promise(done => setTimeout(done, pause))])
    if (isWanted()) messages.addMsg(answer)
    return
  }
  askPlainly(param, question.needConfirm)
}

function askPlainly(param: Fields & { text: string }, needConfirm = '') {
  const messages = useMsgList()
  const settle = (status: string) => {
    usePageState().isLoading = false
    if (needConfirm) messages.setBtnStatus({ id: needConfirm, status })
  }
  chat(param, (result, error) =>
    processCallbackData(error ? undefined : result).then(
      reply => {
        settle('2')
        execEvent('setMicOpen', reply.inContext === true)
        const entries = entriesOf(reply)
        if (entries.length) entries.forEach(messages.addMsg)
        else messages.addMsg(errorEntry())
      },
      (reason: unknown) => {
        settle('0')
        messages.addMsg(errorEntry(refusalOf(reason)))
      },
    ),
  )
}
