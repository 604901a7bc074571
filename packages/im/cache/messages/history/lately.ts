import type { StoredMessage } from '#im/database'
import { KWIMCache } from '../../cache'
import { IMMessage } from '../message'
import type { MessageHistory, SortedByRead } from '../records'
import { parseRow } from '../storedMessage'

const WEEK = 7 * 24 * 60 * 60 * 1000

const aWeekAgo = () => KWIMCache.clock.now() - WEEK

const isRead = ({ read }: StoredMessage) => read === 1

/** The messages of stored rows. They are not cached. */
function messagesOf(rows: readonly StoredMessage[]): IMMessage[] {
  return rows.flatMap(row => {
    const parsed = parseRow(row)
    return parsed ? new IMMessage(parsed) : []
  })
}

const sortedByRead = (rows: readonly StoredMessage[]): SortedByRead => ({
  read: messagesOf(rows.filter(isRead)),
  unread: messagesOf(rows.filter(row => !isRead(row))),
})

/** The single chats with these members in which something was written since a time. */
const chatsOf = (followed: readonly string[], since: number) =>
  followed.flatMap(id => {
    const entry = KWIMCache.getDigestManager().getConversation(String(id))
    return entry?.message && entry.sortTime >= since ? { entry, message: entry.message } : []
  })

/** The newest messages that followed people wrote to the user alone. */
function addChats(lists: SortedByRead, followed: readonly string[], since: number): void {
  for (const { entry, message } of chatsOf(followed, since)) {
    lists[entry.unreadNum ? 'unread' : 'read'].push(message)
  }
}

type Lately = 'getAtMeMessage' | 'hasUnreadAtMe' | 'getFollowMessage' | 'hasUnreadFollow'

/** What of the last seven days is meant for the user, or comes from whom the user follows. */
export const lately = (): Pick<MessageHistory, Lately> => ({
  getAtMeMessage: async () =>
    sortedByRead((await KWIMCache.database.message.getAtMessage({ ts: aWeekAgo() })) ?? []),

  hasUnreadAtMe: () => KWIMCache.database.message.hasUnreadMention({ ts: aWeekAgo() }),

  async hasUnreadFollow() {
    const since = aWeekAgo()
    const state = await KWIMCache.database.message.getFollowState({ ts: since })
    if (state.hasUnread || !state.hasMessage) return state.hasUnread
    return chatsOf(state.followList, since).some(({ entry }) => entry.unreadNum > 0)
  },

  async getFollowMessage({ success, error }) {
    const since = aWeekAgo()
    let found
    try {
      found = await KWIMCache.database.message.getFollowMessage({ ts: since })
    } catch (err) {
      return error?.(err)
    }
    const { list = [], followList = [] } = found ?? {}
    const lists = sortedByRead(list)
    if (list.length) addChats(lists, followList, since)
    for (const messages of Object.values(lists) as IMMessage[][]) {
      messages.sort((one, other) => other.dateline - one.dateline)
    }
    success?.(lists)
  },
})
