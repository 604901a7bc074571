import type { ChatType } from '#im/client'
import { KWIMCache } from '../cache'

/** How the service names a conversation: groups by an address of their own, all others as members. */
export const addressOf = (conversationId: string, type?: ChatType): string =>
  KWIMCache.chat.getJIDUtil().buildConversationJID(conversationId, type === 'groupchat' ? type : 'chat')
