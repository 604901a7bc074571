import type { DigestBatchData, DigestChat } from '#common/hostedPages'
import { recordsOf, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import {
  type DigestSession,
  fetchDigestBatch,
  resolveDigestChatList,
  resolveDigestRosters,
} from './digestBatch'

/** So many chats are summed up when nobody names any. */
const mostChats = 6

const unreadChats = (): DigestChat[] =>
  KWIMCache.getDigestManager()
    .getUnreadList()
    .flatMap(({ id, type }) =>
      type === 'chat' || type === 'groupchat' ? [{ businessId: id, businessType: type }] : [],
    )
    .slice(0, mostChats)

/** The chats that an assistant names, or else the first unread ones. */
export const chatsToSumUp = (named: readonly unknown[]): DigestChat[] =>
  named.length ? recordsOf(named) : unreadChats()

/** What the user has not read of a chat; nothing for one that is not in his list. */
export function unreadSessionOf({ businessId, businessType }: DigestChat): DigestSession | undefined {
  const chatId = textOf(businessId)
  const entry = KWIMCache.getDigestManager().getConversation(chatId)
  if (!entry) return undefined
  const type = businessType === 'groupchat' ? 'groupchat' : 'chat'
  return { chatId, type, startVersion: entry.lastRead(), endVersion: entry.sessionVersion }
}

/** The unread messages of these chats, with everybody's name. */
export async function fetchUnreadDigest(
  chats: readonly DigestChat[],
  sessions: DigestSession[],
): Promise<DigestBatchData> {
  const batch = await fetchDigestBatch({ sessions, msgType: 'unread' })
  const chatList = resolveDigestChatList(chats, batch.rosters) ?? []
  return { ...batch, chatList, rosters: resolveDigestRosters(batch.rosters) }
}
