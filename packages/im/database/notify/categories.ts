import {
  type CountChange,
  type SortedCategory,
  categoryReader,
  countItem,
  firstLevel,
  ofEntry,
  toSortedRow,
  visible,
} from '../categoryTable'
import type { CenterCategory } from '#http/messageCenterRecords'
import type { DatabaseTools } from '../host'
import { report } from '../outcome'
import { type Statement, isOneOf } from '../statements'
import { type Pushed, listOf } from '../values'
import type { NotificationCategoryGroup, NotificationRoom, StoredNotificationCategory } from './records'
import { toNotifyCategoryRow } from './rows'

interface CodeAndSource {
  code: string
  source: string
  room?: NotificationRoom
}

const ofRoom = (room: NotificationRoom): Statement => ({ sql: 'room = @room', values: { room } })

export function categories({ dbClient, manager }: DatabaseTools) {
  const select = categoryReader<StoredNotificationCategory>(dbClient, 'notifyCategory')
  const menu = (conditions: Parameters<typeof select>[0]) =>
    select<NotificationCategoryGroup>(conditions, { columns: '*, count(*) AS num', groupBy: 'code, source' })

  return {
    /** Resolves with nothing when the categories could not be stored. */
    insertNotifyCate: (
      given: Pushed<CenterCategory> | readonly Pushed<CenterCategory>[],
      room: NotificationRoom = 'notify_app',
    ) =>
      report(async () => {
        const data = listOf(given).map(category => toNotifyCategoryRow(category, room))
        return manager.insert({ tableName: 'notifyCategory', data })
      }),

    /** Keeps the user's order, and what is shown. */
    async updateNotifyCate(given: SortedCategory | readonly SortedCategory[]) {
      const data = listOf(given).map(toSortedRow)
      return manager.update({ tableName: 'notifyCategory', primaryId: 'id', data })
    },

    /** Counts one notification more or less. */
    updateCateCount: (change: CountChange) => countItem(dbClient, 'notifyCategory', change),

    resetCateCount: async ({ cid = 0 }: { cid?: string | number } = {}) =>
      dbClient.execUpdate('UPDATE notifyCategory SET totalCount = 0 WHERE cid = @cid', { cid }),

    getNotifyCate: () => select([]),

    /** The first level, shown or not. */
    getNotifyCateAll: ({ room = 'notify_app' }: { room?: NotificationRoom } = {}) =>
      select<
        Pick<
          NotificationCategoryGroup,
          'id' | 'defName' | 'sortNum' | 'i18n' | 'cid' | 'num' | 'code' | 'visible' | 'source'
        >
      >([ofRoom(room), firstLevel], {
        columns: 'id, defName, sortNum, i18n, cid, count(*) AS num, code, visible, source',
        groupBy: 'code',
      }),

    /** The menu's entries, and those below some of them. */
    getCateFirst: ({ room = 'notify_app' }: { room?: NotificationRoom } = {}) =>
      menu([ofRoom(room), visible, firstLevel]),
    getCateSecond: ({ pcid, room = 'notify_app' }: { pcid: readonly string[]; room?: NotificationRoom }) =>
      menu([ofRoom(room), visible, isOneOf('pcid', 'pcid', pcid)]),

    /** The categories behind one entry: of the first level, or below the given parents. */
    getCateByCodeSource: ({
      code,
      source,
      pcids,
      room = 'notify_app',
    }: CodeAndSource & { pcids?: readonly string[] }) =>
      select([
        ofRoom(room),
        visible,
        ofEntry(code, source),
        pcids ? isOneOf('pcid', 'pcid', pcids) : firstLevel,
      ]),

    getFirstCate: ({ code, source, room = 'notify_app' }: CodeAndSource) =>
      select([ofRoom(room), firstLevel, ofEntry(code, source)]),

    /** The category and those below it. */
    getCateByCid: (cid: string) => select([{ sql: '(cid = @cid OR pcid = @cid)', values: { cid } }]),

    /** The categories that have notifications of a status. */
    getCateFromList: ({
      status = 0,
      room = 'notify_app',
    }: { status?: string | number; room?: NotificationRoom } = {}) =>
      select<
        Pick<
          NotificationCategoryGroup,
          'id' | 'defName' | 'sortNum' | 'i18n' | 'cid' | 'pcid' | 'createTs' | 'num' | 'code'
        >
      >(
        [
          ofRoom(room),
          'visible <> 0',
          {
            sql: "cid IN (SELECT catid FROM notifyMessage WHERE room = @room AND status = @status AND catid <> '0')",
            values: { status },
          },
        ],
        {
          columns: 'id, defName, sortNum, i18n, cid, pcid, createTs, count(*) AS num, code',
          groupBy: 'code',
        },
      ),

    getAllCateCids: async () => (await select([])).map(({ cid }) => cid),
  }
}
