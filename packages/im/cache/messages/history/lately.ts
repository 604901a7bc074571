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

/** The newest messages that followed people wrote to the user alone. */
function addChats(lists: SortedByRead, followed: readonly string[], since: number): void {
  for (const id of followed) {
    const entry = KWIMCache.getDigestManager().getConversation(id)
    if (!entry?.message || entry.sortTime < since) continue
    lists[entry.unreadNum ? 'unread' : 'read'].push(entry.message)
  }
}

/** What of the last seven days is meant for the user, or comes from whom the user follows. */
export const lately = (): Pick<MessageHistory, 'getAtMeMessage' | 'getFollowMessage'> => ({
  getAtMeMessage: async () =>
    sortedByRead((await KWIMCache.database.message.getAtMessage({ ts: aWeekAgo() })) ?? []),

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
    if (list.length) addChats(lists, followList.map(String), since)
    for (const messages of Object.values(lists) as IMMessage[][]) {
      messages.sort((one, other) => other.dateline - one.dateline)
    }
    success?.(lists)
  },
})
