/*
 * Turns templates into table rows and reads them back. Both inserting methods go through `insert`,
 * which takes one record or a list, maps each record to a row and hands the rows to the manager
 * inside `report`. The readers return rows as stored, so `template` comes out as text that the
 * caller has to parse.
 */
import type { Row, TableName } from '#constant/dbSchema'
import type { DatabaseTools } from './host'
import { report } from './outcome'
import { selectByIds } from './selectByIds'
import { jsonOf, listOf, numberOf, rowOf } from './values'

export interface NotificationTemplate {
  id: string
  /** Texts by language. */
  template?: unknown
  tabType?: string
}

export interface MessageTemplate extends NotificationTemplate {
  category?: string
  ctime?: number
  utime?: number
  enable?: number | boolean
  name?: string
  origin?: string
  type?: string
}

/** `template` is JSON text. */
export type StoredNotificationTemplate = Row<'notifyTemplate'> & { id: string; template: string }
export type StoredMessageTemplate = Row<'messageTemplate'> & { id: string; template: string }

/** Notice and message templates. Whoever inserts one replaces the whole row, and gets nothing when that failed. */
export function template({ dbClient, manager }: Pick<DatabaseTools, 'dbClient' | 'manager'>) {
  async function insert(tableName: TableName, given: object, toRow: (record: MessageTemplate) => object) {
    // Ends here without a statement when nothing is given.
    if (!given) return
    const data = listOf(given as MessageTemplate).map(toRow)
    return report(() => manager.insert({ tableName, data }))
  }

  return {
    insertNotifyTPL: (given: NotificationTemplate | readonly NotificationTemplate[]) =>
      insert('notifyTemplate', given, toNotificationRow),
    getNotifyTPLList: () => dbClient.all<StoredNotificationTemplate>('SELECT * FROM notifyTemplate'),

    insertMsgTPL: (given: MessageTemplate | readonly MessageTemplate[]) =>
      insert('messageTemplate', given, toMessageRow),
    getMsgTPLList: () => dbClient.all<StoredMessageTemplate>('SELECT * FROM messageTemplate'),
    getMsgTPLsByIds: ({ ids }: { ids: readonly string[] }) =>
      selectByIds<StoredMessageTemplate>(dbClient, 'messageTemplate', ids ?? []),
  }
}

/**
 * Missing texts become '{}' and a missing `tabType` becomes '', so neither column is left to null.
 */
const toNotificationRow = ({ id, template, tabType }: NotificationTemplate) => ({
  id,
  template: jsonOf(template || {}),
  tabType: tabType || '',
})

/**
 * The order of the spreads matters: the notice row has to replace the raw `template` and
 * `tabType`, and `enable` comes last to turn true into 1.
 */
const toMessageRow = (record: MessageTemplate) => ({
  ...rowOf('messageTemplate', record),
  ...toNotificationRow(record),
  enable: numberOf(record.enable),
})
