import { fieldsOf, textOf } from '#common/json'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { IMMessage } from './message'

/** What may be done with a message, by its kind. */

const { TEXT, UNIVERSAL, REVOCATION, SINGLEGRAPHIC, MOREGRAPHIC, AUDO } = MESSAGE_CONTENT_TYPE

/** Which operations a card offers. */
export interface CardPermissions {
  isAllowForward: boolean
  isAllowCopy: boolean
  isAllowReply: boolean
  isAllowLaterDeal: boolean
}

const WEEK = 604_800_000

const articles: unknown[] = [SINGLEGRAPHIC, MOREGRAPHIC]

const forwardedCards = [
  'shareMessage',
  'urlMessage',
  'schemeMessage',
  'lightAppMessage',
  'cardMessage',
  'applyFileMessage',
  'imageTextMessage',
  'tencentMeeting',
  'liveMessage',
]

export const extendTypeOf = ({ data }: IMMessage): string => textOf(fieldsOf(data?.extend).extend_type)

/** Robots' and universal cards say themselves what they allow. */
const isCard = (message: IMMessage) => ['robotMessage', 'universalMessage'].includes(extendTypeOf(message))

const cardOf = ({ data }: IMMessage) => fieldsOf(fieldsOf(data.extend).customData)

/** Nothing for messages that are no cards. */
export function getRobotMessagePermissions(message: IMMessage): CardPermissions | null {
  if (!isCard(message)) return null
  const { isAllowForward, isAllowCopy, isAllowReply, isAllowLaterDeal } = cardOf(message)
  return {
    isAllowForward: Boolean(isAllowForward),
    isAllowCopy: Boolean(isAllowCopy),
    isAllowReply: Boolean(isAllowReply),
    isAllowLaterDeal: Boolean(isAllowLaterDeal),
  }
}

export const canForwardRobotMessage = (message: IMMessage, permissions?: CardPermissions | null): boolean =>
  isCard(message) && permissions?.isAllowForward === true

/** Accepted by the service, still there, and no notice. */
const isSettled = ({ data, temped, revoker, notify }: IMMessage) =>
  Boolean(data?.content && data.contentType) && !temped && !revoker && !notify

/** Cards pass with their permissions alone. */
export function canForwardMessage(message: IMMessage, permissions?: CardPermissions | null): boolean {
  const { type, from, data } = message
  if (type === CHAT_TYPE.GROUP_CHAT && from instanceof IMGroup && from.isPrivate) return false
  if (!isSettled(message) || [...articles, AUDO].includes(data.contentType)) return false
  const kind = extendTypeOf(message)
  return !kind || forwardedCards.includes(kind) || canForwardRobotMessage(message, permissions)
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
  const isOwn = !temped && !received && data.contentType !== REVOCATION
  return isOwn && KWIMCache.clock.now() - dateline <= WEEK && opposite?.id !== KWIMCache.chat.getUserID()
}

/** Whether it can be put aside to handle later. */
export function canDealLater(message: IMMessage): boolean {
  const { contentType } = message.data ?? {}
  if (!isSettled(message)) return false
  const isText = contentType === TEXT || contentType === UNIVERSAL
  if (isText && extendTypeOf(message) === 'universalMessage') {
    const { isAllowLaterDeal } = cardOf(message)
    if (isAllowLaterDeal !== undefined) return Boolean(isAllowLaterDeal)
  }
  return !articles.includes(contentType)
}
