import type { DatabaseInvokes } from '#constant/channels/database'
import type { MessageRouter, QorContext } from '#main/types'
import type { Method } from './operations'

/** The statement channels of the pages, and what the worker runs for each. */
export const channelMethods = {
  'db.insert': 'insert',
  'db.batchInsert': 'batchInsert',
  'db.delete': 'delete_',
  'db.update': 'update',
  'db.batchUpdate': 'batchUpdate',
  'db.batchDelete': 'batchDelete',
  'db.get': 'get',
  'db.all': 'all',
} as const satisfies Omit<Record<keyof DatabaseInvokes, Method>, 'db.execSqlTimes'>

/** Pages run their SQL on the database that is open when they call. */
export function registerDatabaseChannels(
  router: Pick<MessageRouter, 'handle'>,
  ctx: Pick<QorContext, 'database'>,
) {
  const live = () => {
    if (!ctx.database) throw new Error('no database is open: nobody is signed in')
    return ctx.database
  }
  for (const [channel, method] of Object.entries(channelMethods)) {
    router.handle(
      channel as keyof typeof channelMethods,
      async (_from: unknown, sql: string, ...values: unknown[]) =>
        (await live().execSql(method, sql, ...values)) as never,
    )
  }
  router.handle('db.execSqlTimes', async () => live().getExecSqlTimes())
}
