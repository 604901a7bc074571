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

    /** The value as text: what was saved as 5 comes back as "5". */
    async readCache({ keyword }: { keyword: string }) {
      if (keyword) return dbClient.selectInfo({ keyword })
    },

    async deleteCache(keywords: string | readonly string[]) {
      const list = [keywords].flat().filter(Boolean) as string[]
      if (!list.length) return
      const keys = bindList('keyword', list)
      return dbClient.execDelete(`DELETE FROM cache WHERE keyword IN (${keys.sql})`, keys.values)
    },
  }
}
