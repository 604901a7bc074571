import { initParam } from '../container/initParam'
import { jxEnv } from '../environment'
import { __shared } from '../shared'

/** Whom a question is for. The user may turn to somebody else before it is sent, or answered. */
export interface Addressee {
  digitalCode?: string
  tenantid?: string
  chatId: string
  /** The talk on this page that the question belongs to. */
  talk: string
}

export const addressee = (): Addressee => ({
  digitalCode: jxEnv.digitalId || __shared.robot.digitalCode,
  tenantid: jxEnv.aiRobotInfo?.ytenantId || initParam.tenantid || undefined,
  chatId: __shared.chatId,
  talk: __shared.talk,
})

/** The service knows the talk by that from now on, unless another one has begun meanwhile. */
export function continueTalk(talk: string, chatId: string) {
  if (chatId && talk === __shared.talk) __shared.chatId = chatId
}

/** Nothing of what was said before belongs to what comes. */
export function beginTalk() {
  __shared.chatId = '1'
  __shared.talk = crypto.randomUUID()
}
