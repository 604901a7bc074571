import { recordsOf } from '#common/json'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE, allows, cardOf, extendType, isCard, isText } from '#im/client'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { IMMessage } from './message'

/** What may be done with a message, by its kind. */

/** Which operations a card offers. */
export interface CardPermissions {
  isAllowForward: boolean
  isAllowCopy: boolean
  isAllowReply: boolean
  isAllowLaterDeal: boolean
}

const WEEK = 604_800_000

export const extendTypeOf = ({ data }: IMMessage): string => extendType(data?.extend)

/** Robots' and universal cards say themselves what they allow. Nothing for messages that are no cards. */
export function getRobotMessagePermissions({ data }: IMMessage): CardPermissions | null {
  const card = cardOf(data?.extend)
  if (!card) return null
  const { isAllowForward, isAllowCopy, isAllowReply, isAllowLaterDeal } = card
  return {
    isAllowForward: Boolean(isAllowForward),
    isAllowCopy: Boolean(isAllowCopy),
    isAllowReply: Boolean(isAllowReply),
    isAllowLaterDeal: Boolean(isAllowLaterDeal),
  }
}

export const canForwardRobotMessage = ({ data }: IMMessage, permissions?: CardPermissions | null): boolean =>
  isCard(data?.extend) && permissions?.isAllowForward === true

/** Accepted by the service, still there, and no notice. */
const isSettled = ({ data, temped, revoker, notify }: IMMessage) =>
  Boolean(data?.content && data.contentType) && !temped && !revoker && !notify

/** An own message that did not leave. */
export const isFailed = ({ received, sendState }: IMMessage): boolean =>
  !received && (sendState === 'uploadError' || sendState === 'sendError')

/** The card of an answer on its way. Nobody but who asked would ever read more of it. */
export const isBeingWritten = ({ data }: IMMessage): boolean =>
  recordsOf(cardOf(data?.extend)?.contentZone).some(({ type }) => type === 'streamingView')

/** Cards pass with their permissions alone. */
export function canForwardMessage(message: IMMessage, permissions?: CardPermissions | null): boolean {
  const { type, from, data } = message
  if (isBeingWritten(message)) return false
  if (type === CHAT_TYPE.GROUP_CHAT && from instanceof IMGroup && from.isPrivate) return false
  if (!isSettled(message)) return false
  return allows(data, 'forward') || canForwardRobotMessage(message, permissions)
}

/** Whether the receivers can be urged to read it: for a week, and once. */
export function canUrgeMessage({
  urgentInfo,
  type,
  dateline,
  temped,
  received,
  data,
  opposite,
}: IMMessage): boolean {
  if (urgentInfo || (type !== CHAT_TYPE.CHAT && type !== CHAT_TYPE.GROUP_CHAT)) return false
  const isOwn = !temped && !received && data.contentType !== MESSAGE_CONTENT_TYPE.REVOCATION
  return isOwn && KWIMCache.clock.now() - dateline <= WEEK && opposite?.id !== KWIMCache.chat.getUserID()
}

/** Whether it can be put aside to handle later. */
export function canDealLater(message: IMMessage): boolean {
  if (!isSettled(message)) return false
  const { data } = message
  const isUniversal = isText(data.contentType) && extendTypeOf(message) === 'universalMessage'
  const chosen = isUniversal ? cardOf(data.extend)?.isAllowLaterDeal : undefined
  return chosen ?? allows(data, 'later')
}
