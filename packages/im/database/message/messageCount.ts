import type { DatabaseTools } from '../host'
import { MESSAGE_COUNT_KEY } from './messageQueries'

/** The running number of stored messages: an estimate, since counting half a million rows takes its time. */
export function messageCount({ dbClient, manager }: Pick<DatabaseTools, 'dbClient' | 'manager'>) {
  const saveMessageCount = (count: number) =>
    manager.saveCache({ keyword: MESSAGE_COUNT_KEY, value: String(count) })

  async function countMessages() {
    const row = await dbClient.get<{ total: number }>('SELECT count(*) AS total FROM newMessage')
    if (!row) return undefined
    await saveMessageCount(row.total)
    return row.total
  }

  return {
    saveMessageCount,
    /** Counts the table, and keeps the number. */
    countMessages,
    async readMessageCount() {
      const saved = await manager.readCache({ keyword: MESSAGE_COUNT_KEY })
      return saved && /^\d+$/.test(saved) ? Number(saved) : await countMessages()
    },
  }
}

export type MessageCount = ReturnType<typeof messageCount>
