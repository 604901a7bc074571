import type { DatabaseTools } from '../host'
import { MESSAGE_COUNT_KEY } from './messageQueries'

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

  /** When messages are stored: about how many there are now. */
  async function countStored(added: number) {
    const keyword = MESSAGE_COUNT_KEY
    // in one statement: of batches that overlap, none may be missed
    const add = `UPDATE cache SET value = CAST(value + @added AS INTEGER)
      WHERE keyword = @keyword AND value <> '' AND value NOT GLOB '*[^0-9]*'`
    const [{ changes }, saved] = await Promise.all([
      dbClient.execUpdate(add, { keyword, added }),
      manager.readCache({ keyword }),
    ])
    return changes ? Number(saved) : countMessages()
  }

  return { countMessages, countStored }
}

export type MessageCount = ReturnType<typeof messageCount>
