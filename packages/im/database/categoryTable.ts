/*
 * Holds what tables of categories have in common: the making of rows, conditions to select by, the
 * change of a count, and a reader. The table is a parameter of both the count and the reader, so
 * one piece of SQL serves each table with these columns.
 */
import type { TableName } from '#constant/dbSchema'
import type { CenterCategory } from '#http/messageCenterRecords'
import type { DbClient } from './dbClient'
import { type Statement, allOf } from './statements'
import { type Pushed, jsonOf, numberOf, columnText } from './values'

/** The user's order, and what he wants to see. */
export interface SortedCategory {
  id: string
  sortNum?: number
  visible?: number | boolean
}

/**
 * Throws without a cid, which would otherwise be stored as the text 'undefined'; a cid of 0 is
 * accepted. A missing pcid becomes 0, the value that `firstLevel` asks for.
 */
export function toCategoryRow(category: Pushed<CenterCategory>) {
  if (category.cid == null) throw new Error('a category has no cid')
  return {
    id: category.id,
    cid: String(category.cid),
    pcid: category.pcid || 0,
    ytenantId: category.ytenantId,
    i18n: jsonOf(category.i18n),
    visible: numberOf(category.visible),
    updateTs: category.updateTs,
    sortNum: category.sortNum,
    defName: category.defName,
    code: columnText(category.code),
    createTs: numberOf(category.createTs),
    deleted: numberOf(category.deleted),
    totalCount: category.totalCount,
    source: category.source,
  }
}

/**
 * An absent `visible` is written as 0, so whoever only changes the order has to pass it along.
 */
export const toSortedRow = ({ id, sortNum, visible }: SortedCategory) => ({
  id,
  sortNum,
  visible: numberOf(visible),
})

export const firstLevel = "pcid = '0'"
export const visible = 'visible = 1'
/** Categories that share both stand behind one entry of the menu. */
export const ofEntry = (code: string, source: string): Statement => ({
  sql: 'code = @code AND source IS @source',
  values: { code, source },
})

export interface CountChange {
  cid?: string | number
  /**
   * Anything but 'minus' adds one. A count that is null starts from 0, and none falls below it:
   * minus on 0 gives max(0 - 1, 0) = 0.
   */
  type?: 'plus' | 'minus'
}

/** Counts one item of a category more or less. */
export const countItem = async (
  { execUpdate }: Pick<DbClient, 'execUpdate'>,
  table: TableName,
  { cid = 0, type = 'plus' }: CountChange = {},
) =>
  execUpdate(`UPDATE ${table} SET totalCount = max(ifnull(totalCount, 0) + @step, 0) WHERE cid = @cid`, {
    cid,
    step: type === 'minus' ? -1 : 1,
  })

/** Reads categories in the user's order. */
export const categoryReader =
  <Stored extends object>({ all }: Pick<DbClient, 'all'>, table: TableName) =>
  <Read extends object = Stored>(
    conditions: Parameters<typeof allOf>[0],
    { columns = '*', groupBy = '' } = {},
  ) => {
    // Only the values of the conditions are bound. Columns and grouping go into the SQL as they
    // stand, so they must be fixed texts of the code, never input.
    const { sql, values } = allOf(conditions)
    const group = groupBy && `GROUP BY ${groupBy}`
    return all<Read>(
      `SELECT ${columns} FROM ${table} WHERE ${sql} ${group} ORDER BY sortNum DESC, createTs`,
      values,
    )
  }
