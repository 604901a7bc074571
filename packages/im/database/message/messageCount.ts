import type { DatabaseTools } from '../host'
import { MESSAGE_COUNT_KEY, addToCount } from './messageQueries'

/** The running number of stored messages: an estimate, which spares each write from counting the table. */
export function messageCount({ dbClient, manager }: Pick<DatabaseTools, 'dbClient' | 'manager'>) {
  const saveMessageCount = (count: number) =>
    manager.saveCache({ keyword: MESSAGE_COUNT_KEY, value: String(count) })

  /** Counts the table, and keeps the number. */
  async function countMessages() {
    const row = await dbClient.get<{ total: number }>('SELECT count(*) AS total FROM newMessage')
    if (!row) return undefined
    await saveMessageCount(row.total)
    return row.total
  }

  /** After messages were stored. */
  async function countStored(added: number) {
    const saved = await manager.readCache({ keyword: MESSAGE_COUNT_KEY })
    if (saved && /^\d+$/.test(saved)) await saveMessageCount(addToCount(saved, added))
    else await countMessages()
  }

  return { countMessages, countStored }
}

export type MessageCount = ReturnType<typeof messageCount>
