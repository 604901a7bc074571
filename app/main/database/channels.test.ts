import { expect, test, vi } from 'vitest'
import type { DatabaseHandle, MessageRouter } from '#main/types'
import { registerDatabaseChannels } from './channels'

test('each channel reaches the database that is open when it is called', async () => {
  const handlers = new Map<string, (from: unknown, ...args: unknown[]) => Promise<unknown>>()
  const router = { handle: handlers.set.bind(handlers) } as unknown as MessageRouter
  const ctx: { database: DatabaseHandle | null } = { database: null }
  registerDatabaseChannels(router, ctx)
  expect([...handlers.keys()].sort()).toEqual(
    [
      'all',
      'batchDelete',
      'batchInsert',
      'batchUpdate',
      'delete',
      'execSqlTimes',
      'get',
      'insert',
      'update',
    ].map(name => `db.${name}`),
  )
  await expect(handlers.get('db.all')!({}, 'SELECT 1')).rejects.toThrow('no database is open')
  await expect(handlers.get('db.execSqlTimes')!({})).rejects.toThrow('no database is open')

  const execSql = vi.fn().mockResolvedValue({ changes: 1 })
  ctx.database = { execSql, getExecSqlTimes: async () => 4 } as unknown as DatabaseHandle
  expect(await handlers.get('db.delete')!({}, 'DELETE FROM cache WHERE keyword = ?', 'a')).toEqual({
    changes: 1,
  })
  expect(execSql).toHaveBeenCalledWith('delete_', 'DELETE FROM cache WHERE keyword = ?', 'a')
  expect(await handlers.get('db.execSqlTimes')!({})).toBe(4)
})
