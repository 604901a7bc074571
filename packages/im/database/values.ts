import type { BindValue } from '#constant/channels/database'
import { type ColumnName, type TableName, tableOf } from '#constant/dbSchema'
import type { Fields } from '#common/json'
import { withoutTokens } from '#im/client/connection/secrets'

/** A record as the service or a push brings it. Values of another kind are made to fit. */
export type Pushed<Record> = { readonly [Field in keyof Record]?: unknown }

/** How records from outside become column values. */

/** The empty text for whatever is empty, JSON for records. */
export const columnText = (value: unknown) => {
  if (!value) return ''
  return typeof value === 'object' ? toJson(value) : String(value)
}

/** The empty text for what cannot be written as JSON. */
export function toJson(value: unknown): string {
  try {
    return JSON.stringify(value) ?? ''
  } catch {
    return ''
  }
}

/** Some senders give a record, some its JSON text. */
export const jsonOf = (value: unknown) =>
  typeof value === 'string' || !value ? value : JSON.stringify(value)

/** 0 is an id like any other. */
export const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

/** 0 for whatever is no number. */
export function numberOf(value: unknown) {
  const number = Number(value)
  return Number.isFinite(number) ? number : 0
}

/** One record or a list of them, as a list. */
export const listOf = <Item>(value: Item | readonly Item[]) =>
  (Array.isArray(value) ? value : [value]) as readonly Item[]

/** A whole row of the table, from the record's fields of the same names. */
export const rowOf = <Name extends TableName>(tableName: Name, record: object) =>
  Object.fromEntries(
    Object.keys(tableOf(tableName).indexs).map(column => [column, (record as Fields)[column]]),
  ) as Record<ColumnName<Name>, unknown>

/** Messages to robots carry the user's access token, which must not lie in the file. */
export function contentText(content: unknown) {
  if (content == null) return ''
  return withoutTokens(typeof content === 'object' ? toJson(content) : String(content))
}

/**
 * The fields of an update record. Lists and records become JSON text, callbacks stay out, and what no column can hold
 * becomes null.
 */
export function columnValues(record: object): Record<string, BindValue> {
  const columns = Object.entries(record).filter(
    ([key, value]) => key !== 'success' && key !== 'error' && typeof value !== 'function',
  )
  return Object.fromEntries(columns.map(([key, value]) => [key, columnValue(value)]))
}

function columnValue(value: unknown): BindValue {
  if (typeof value === 'string' || value instanceof Uint8Array) return value
  if (typeof value === 'boolean') return Number(value)
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  return value ? toJson(value) || null : null
}
