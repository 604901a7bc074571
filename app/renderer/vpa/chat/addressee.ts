import { initParam } from '../container/initParam'
import { jxEnv } from '../environment'
import { pageText } from '../pageText'
import { __shared } from '../shared'

/** Whom a question is for. The user may turn to somebody else before it is sent, or answered. */
export interface Addressee {
  name?: string
  digitalCode?: string
  tenantid?: string
  chatId: string
  /** The talk on this page that the question belongs to. */
  talk: string
}

export const addressee = (): Addressee => ({
  name: jxEnv.aiRobotInfo?.name || __shared.robot.name,
  digitalCode: jxEnv.digitalId || __shared.robot.digitalCode,
  tenantid: jxEnv.aiRobotInfo?.ytenantId || initParam.tenantid || undefined,
  chatId: __shared.chatId,
  talk: __shared.talk,
})

/** The service knows the talk by that from now on. Another one may have begun meanwhile. */
export function continueTalk(talk: string, chatId: string) {
  if (!chatId) return
  __shared.chats[talk] = chatId
  if (talk === __shared.talk) __shared.chatId = chatId
}

/** Who answered a question, with all that was said since. */
export const onceMore = (to: Addressee): Addressee => ({
  ...to,
  chatId: __shared.chats[to.talk] ?? to.chatId,
})

/** The line that says who answers from there on. */
export const dividerFor = (to: Addressee) => ({
  modelID: 'DividerCard',
  text: pageText('<%=name%> 智能助手为您服务', { name: to.name }),
  to,
})

/** Nothing of what was said before belongs to what comes. */
export function beginTalk() {
  __shared.chatId = '1'
  __shared.talk = crypto.randomUUID()
}
