import { beginTalk } from '../chat/addressee'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'
import type { Callback } from '../util/callbacks'
import { _requestCancel } from './requests'

/** Here and at the service the conversation begins anew. */
export function forget(callback: Callback = () => {}) {
  _requestCancel(callback)
  useMsgList().forget()
  __shared.chats = {}
  beginTalk()
  __shared.extendAttribute = { keep: {}, once: {} }
}

export const getChatId = () => __shared.chatId
export const setChatId = (id: string) => void (__shared.chatId = id)

/** The next question goes to a downloaded card; without its id, to the last one. */
export function keepNext(data: unknown, id = __shared.__lastRID) {
  __shared.__keepNext = id
  if (data) __shared.__keepNextData = data
}

export function disposeNext() {
  __shared.__keepNext = undefined
  __shared.__lastRID = undefined
}

/** Goes along with the next question, or with all of them. */
export function setExtendAttribute(key: string, value: unknown, keep = false) {
  __shared.extendAttribute[keep ? 'keep' : 'once'][key] = value
}

/** Whoever takes them, and does not only look, takes those for one question away. */
export function getExtendAttribute(peek = false): Record<string, unknown> {
  const { keep, once } = __shared.extendAttribute
  if (!peek) __shared.extendAttribute = { keep, once: {} }
  return { ...keep, ...once }
}
export { getExtendAttribute as getEA, setExtendAttribute as setEA }
