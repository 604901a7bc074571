import { logger } from '#common/logger'
import type { TableName } from '#constant/dbSchema'
import type { DbClient, InsertOptions } from './dbClient'
import { assignments, bindList } from './statements'

interface UpdateOptions {
  tableName: TableName
  primaryId: string
  data: readonly object[]
}

export type Manager = ReturnType<typeof createManager>

export function createManager(dbClient: DbClient) {
  return {
    async clearTable({ tableName }: { tableName: TableName }) {
      const error = (err: unknown) => logger.warn({ message: '清空数据表失败', extra: { tableName, err } })
      if (tableName) await dbClient.clearTable({ tableName, error })
    },

    async insert(options: InsertOptions) {
      if (options.tableName && options.data) return dbClient.insert(options)
    },

    /** Sets the columns of the first record on the row of each record, found by its `primaryId` column. */
    async update({ tableName, primaryId, data }: UpdateOptions) {
      const columns = Object.keys(data?.[0] ?? {}).filter(column => column !== primaryId)
      if (!tableName || !primaryId || !columns.length) return
      const sql = `UPDATE ${tableName} SET ${assignments(tableName, columns)} WHERE ${assignments(tableName, [primaryId])}`
      return dbClient.updateBatch(sql, data)
    },

    async saveCache({ keyword, value }: { keyword: string; value: unknown }) {
      if (keyword) return dbClient.insert({ tableName: 'cache', data: [{ keyword, value }] })
    },

    /**
     * Keeps up to when the service has told its changes, once those since `since` are stored. Where another time stands
     * by then, something from before is missing: it could not be written, or a damaged file was begun anew. The next
     * pull then starts from there.
     */
    async saveTime({ keyword, since, time }: { keyword: string; since: number; time: number }) {
      return dbClient.execUpdate(
        `INSERT OR REPLACE INTO cache (keyword, value) SELECT @keyword, @time
         WHERE @since = 0 OR EXISTS (SELECT 1 FROM cache WHERE keyword = @keyword AND value = @since)`,
        { keyword, since, time },
      )
    },

    /** The value as text: what was saved as 5 comes back as "5". */
    async readCache({ keyword }: { keyword: string }) {
      if (keyword) return dbClient.selectInfo({ keyword })
    },

    /** The values of many, by their keywords. */
    async readCaches(keywords: readonly string[]) {
      const sql = 'SELECT keyword, value FROM cache WHERE keyword IN (SELECT value FROM json_each(?))'
      const rows = await dbClient.all<{ keyword: string; value: string }>(sql, JSON.stringify(keywords))
      return new Map(rows.map(({ keyword, value }) => [keyword, value]))
    },

    /** Ends when all that was asked before has its answer: the database takes one statement after the other. */
    allAnswered: () => dbClient.get('SELECT 1'),

    async deleteCache(keywords: string | readonly string[]) {
      const list = [keywords].flat().filter(Boolean) as string[]
      if (!list.length) return
      const keys = bindList('keyword', list)
      return dbClient.execDelete(`DELETE FROM cache WHERE keyword IN (${keys.sql})`, keys.values)
    },
  }
}
