import type { KWIMChat } from '#im/client'
import { KWIMCache } from '../cache'
import { inSession } from '../session'
import type { GroupRequest } from './records'

type Send = (options: object) => void

/** Asks the IM service, or `handleFun` in its place. Whatever the caller gives goes along with `fields`. */
export function ask<Reply>(
  request: keyof KWIMChat,
  { handleFun, ...options }: GroupRequest,
  fields: object,
  success: (reply?: Reply) => void,
): void {
  const send = handleFun ?? (KWIMCache.chat[request] as Send)
  send({ ...options, ...fields, success: inSession(success) })
}
