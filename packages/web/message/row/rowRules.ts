import { isClaw } from '#common/ids'
import { fieldsOf, numberIn, readFields } from '#common/json'
import { lang } from '#common/language'
import { canForwardMessage, extendTypeOf, getRobotMessagePermissions } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { IMGroup } from '#im/cache/groups/group'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE, customDataOf } from '#im/client'

/** What a row draws of its message. */
export function rowLook(message: IMMessage): 'nothing' | 'revocation' | 'prompt' | 'message' {
  const { data, isVisible, revoker } = message
  if (!data?.contentType || data.contentType === MESSAGE_CONTENT_TYPE.UNREAL || !isVisible) return 'nothing'
  if (revoker) return 'revocation'
  return extendTypeOf(message) === 'promptMessage' ? 'prompt' : 'message'
}

/** Whether it can be ticked, to do something with several messages at once. */
export const canDragSelect = (message: IMMessage): boolean =>
  message.data?.contentType !== MESSAGE_CONTENT_TYPE.MERGEFORWARD &&
  canForwardMessage(message, getRobotMessagePermissions(message))

export function getRevokeText({ type, from, fromRoster, revoker, received, isAssistant }: IMMessage): string {
  const isOthers = type === CHAT_TYPE.GROUP_CHAT && revoker?.id !== fromRoster?.id
  const who = isOthers
    ? lang('群主')
    : type === CHAT_TYPE.PUB_ACCOUNT
      ? from?.name
      : received && !isAssistant
        ? revoker?.name
        : lang('你')
  return `${who ?? ''}${lang('撤回了一条消息')}`
}

/** A list that the members of a group add themselves to, for some time. */
export function isOpenRelay({ type, data }: IMMessage, now: number): boolean {
  if (type !== CHAT_TYPE.GROUP_CHAT) return false
  const { isSolitaire, createTs, effectiveTime } = customDataOf(data.extend)
  return isSolitaire === true && (numberIn(createTs) ?? 0) + (numberIn(effectiveTime) ?? 0) > now
}

/** A notice names its author itself. */
export const noticeOf = ({ data }: IMMessage) => readFields(fieldsOf(data.extend).zeqdata)

/** Where the bar beside the bubble is offered. */
export const isChat = ({ type, opposite }: IMMessage) =>
  type !== CHAT_TYPE.PUB_ACCOUNT || isClaw(opposite?.id)

/** The user may not speak there. */
export const isBanned = ({ opposite }: IMMessage) => opposite instanceof IMGroup && opposite.isBanned
