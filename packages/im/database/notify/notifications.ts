import type { NotifyRecord } from '#http/messageCenterRecords'
import type { DatabaseTools } from '../host'
import { type Outcome, report } from '../outcome'
import { selectByIds } from '../selectByIds'
import { type Statement, type TimeRange, allOf, contains, isOneOf, columnInTimeRange } from '../statements'
import { listOf } from '../values'
import type { NotificationRoom, StoredNotification } from './records'
import { toNotifyRow } from './rows'

interface Pending {
  id: string
  pending: number
}

type PendingNotification = StoredNotification & { pending: number | null }

interface NotificationList {
  /** The categories' cids; 0 for all. */
  catid?: readonly string[] | 0
  size?: number
  room?: NotificationRoom
  filterTime?: TimeRange
}

const at = (sql: string, values: Statement['values']): Statement => ({ sql, values })

export function notifications({ dbClient, manager }: DatabaseTools) {
  /** Notifications with their pending flags, latest first. */
  function list(conditions: Parameters<typeof allOf>[0], order: string, size: number, offset = 0) {
    const { sql, values } = allOf(conditions)
    return dbClient.all<PendingNotification>(
      `SELECT n.*, p.pending FROM notifyMessage n LEFT JOIN schedulePending p ON p.id = n.id
       WHERE ${sql} ORDER BY n.${order} DESC LIMIT @size OFFSET @offset`,
      { ...values, size, offset },
    )
  }

  const ofRoom = (room: NotificationRoom, status: string, catid: NotificationList['catid']) => [
    at('n.room = @room', { room }),
    at('n.status = @status', { status }),
    ...(catid ? [isOneOf('n.catid', 'catid', listOf(catid))] : []),
  ]

  return {
    /** Resolves with nothing when the notifications could not be stored. */
    insertNotify: (given: NotifyRecord | readonly NotifyRecord[]) =>
      report(async () =>
        manager.insert({ tableName: 'notifyMessage', data: given && listOf(given).map(toNotifyRow) }),
      ),

    insertPending: (given: Pending | readonly Pending[]) =>
      report(async () => {
        const data = listOf(given).map(({ id, pending }) => ({ id, pending }))
        return manager.insert({ tableName: 'schedulePending', data })
      }),

    /** Of one notification, or of several: a record's own status then goes before the common one. */
    updateNotifyState: ({
      id,
      status = 'READ',
    }: {
      id: string | readonly { notifyId?: string; id?: string; status?: string }[]
      status?: string
    }) =>
      report(() => {
        const data =
          typeof id === 'string'
            ? [{ id, status }]
            : id.map(one => ({ id: one.notifyId || one.id, status: one.status || status }))
        return manager.update({ tableName: 'notifyMessage', primaryId: 'id', data })
      }),

    /** Sets the given columns of one notification. */
    updateNotifyAttr: (columns: Partial<StoredNotification> & { id: string }) =>
      report(() => manager.update({ tableName: 'notifyMessage', primaryId: 'id', data: [columns] })),

    /** Marks all of an account read, at `utime` if there is one. */
    updateAllNotifyState: ({
      room = 'notify_app',
      utime,
    }: { room?: NotificationRoom; utime?: number } = {}) =>
      report(() =>
        dbClient.execUpdate(
          `UPDATE notifyMessage SET status = 'READ', utime = ifnull(@utime, utime)
           WHERE room = @room AND status = 'UNREAD'`,
          { room, utime: utime || null },
        ),
      ),

    async getNotifyById(given: { ids: readonly string[] }) {
      if (given) return selectByIds<StoredNotification>(dbClient, 'notifyMessage', given.ids)
    },

    /** Which applications the notifications came from. */
    getAppInfo: () =>
      dbClient.all<Pick<StoredNotification, 'appId' | 'serviceCode' | 'tenantId'>>(
        'SELECT DISTINCT appId, serviceCode, tenantId FROM notifyMessage',
      ),

    /** Looks through titles and contents, latest first. Without a status, expired notifications alone are left out. */
    async searchNotify({
      matchText,
      room = 'notify_app',
      status,
      ts = 0,
      size = 0,
      ...outcome
    }: {
      matchText: string
      room?: NotificationRoom
      status?: string
      /** Only notifications from before. */
      ts?: number
      /** 0 for all. */
      size?: number
    } & Outcome<{ result: StoredNotification[] }>) {
      if (!matchText) return
      const keyword = contains('content', 'matchText', matchText)
      const { sql, values } = allOf([
        at('room = @room', { room }),
        status ? at('status = @status', { status }) : "status <> 'EXPIRED'",
        ts > 0 && at('ctime < @ts', { ts }),
        at(`(${contains('title', 'matchText', matchText).sql} OR ${keyword.sql})`, keyword.values),
      ])
      const find = async () => ({
        result: await dbClient.all<StoredNotification>(
          `SELECT * FROM notifyMessage WHERE ${sql} ORDER BY ctime DESC LIMIT @size`,
          { ...values, size: size > 0 ? size : -1 },
        ),
      })
      return report(find, outcome, { message: '搜索本地通知失败' })
    },

    /** Unread notifications. `ts` is where the page before ended. */
    async getNotifyList(
      given: NotificationList & {
        ts?: number
      },
    ) {
      if (!given) return
      const { catid, size = 10, room = 'notify_app', filterTime, ts } = given
      const conditions = [...ofRoom(room, 'UNREAD', catid), columnInTimeRange('n.ctime', filterTime, ts)]
      return list(conditions, 'ctime', size)
    },

    async getNotifyReadList({
      catid,
      size = 10,
      timeMode = 'ctime',
      offset = 0,
      room = 'notify_app',
      filterTime,
    }: NotificationList & { timeMode?: 'ctime' | 'utime'; offset?: number }) {
      const column = timeMode === 'utime' ? 'utime' : 'ctime'
      const conditions = [...ofRoom(room, 'READ', catid), columnInTimeRange(`n.${column}`, filterTime)]
      return list(conditions, column, size, offset)
    },

    /** How many alert notifications there are, read ones too. */
    getAlarmCount: (outcome: Outcome<{ count: number }>) =>
      report(
        async () => {
          const sql = "SELECT count(*) AS count FROM notifyMessage WHERE room = 'notify_alarm'"
          const row = await dbClient.get<{ count: number }>(sql)
          if (!row) throw new Error('notifications were not counted')
          return row
        },
        outcome,
        { message: '读取本地数据库失败' },
      ),
  }
}
