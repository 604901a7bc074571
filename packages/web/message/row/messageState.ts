import { lang } from '#common/language'
import type { IMMessage } from '#im/cache/messages/message'
import { IMGroup } from '#im/cache/groups/group'
import { CHAT_TYPE } from '#im/client'

export interface MessageState {
  text?: string
  icon?: 'sending' | 'failed'
  /** Somebody has not read it yet. */
  isOpen?: boolean
  /** A click shows who has. */
  hasRecord?: boolean
}

const EVERYBODY = 1
const NAMED = 2

/** How many of those who are mentioned have not read it. Nothing while the size of the group is not known. */
function unreadCount({ readStatus, from }: IMMessage): number | undefined {
  if (!readStatus || !(from instanceof IMGroup) || !from.numberOfMembers) return
  const { statRead, readCount, occupantCount } = readStatus
  if (statRead === EVERYBODY) return from.numberOfMembers - (from.robotNum || 0) - 1 - readCount
  return statRead === NAMED ? occupantCount - readCount : 0
}

const icons: Partial<Record<IMMessage['sendState'], MessageState['icon']>> = {
  uploadStart: 'sending',
  uploadDone: 'sending',
  sendStart: 'sending',
  uploadError: 'failed',
  sendError: 'failed',
}

/** What stands beside the user's own message. */
export function messageState(message: IMMessage): MessageState {
  const { type, sendState, temped, readStatus } = message
  if (type === CHAT_TYPE.CHAT && sendState === 'unreaded') return { text: lang('未读'), isOpen: true }
  if (type === CHAT_TYPE.CHAT && sendState === 'readed') return { text: lang('已读') }
  if (temped || !readStatus) return { icon: icons[sendState] }
  const count = unreadCount(message)
  if (count === 0) return { text: lang('全部已读') }
  if (!count || count < 0) return {}
  return { text: `${count}${lang('人未读')}`, isOpen: true, hasRecord: true }
}
