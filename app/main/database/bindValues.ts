import type { DatabaseLog } from './log'
import { idsAndSizes } from './logParts'

/**
 * The binding hands every number to SQLite as floating point, and a text column then keeps 1001 as "1001.0". Whole
 * numbers go in as integers, also where they are only compared.
 */
const exact = (value: unknown) =>
  typeof value === 'number' && Number.isInteger(value) && Math.abs(value) < 2 ** 63 ? BigInt(value) : value

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value) && !ArrayBuffer.isView(value)

function mapRecord(record: Record<string, unknown>, change: (value: unknown, key: string) => unknown) {
  const changed = { ...record }
  for (const key in changed) changed[key] = change(changed[key], key)
  return changed
}

/** A statement's argument as it is, with its whole numbers kept whole. */
export function bindable(argument: unknown): unknown {
  if (Array.isArray(argument)) return argument.map(exact)
  return isRecord(argument) ? mapRecord(argument, exact) : exact(argument)
}

/** For writes: a record's fields become something that a column can hold. Other arguments stay. */
export function sanitizeBindParams(argument: unknown, log: DatabaseLog): unknown {
  if (!isRecord(argument)) return bindable(argument)
  return mapRecord(argument, (value, field) => {
    if (value == null) return null
    if (typeof value === 'boolean') return value ? 1n : 0n
    if (typeof value === 'number') return Number.isFinite(value) ? exact(value) : null
    if (typeof value !== 'object' || ArrayBuffer.isView(value)) return value
    log.error('sanitizeBindParams: 非法字段类型(已序列化兜底)', field, idsAndSizes(value, field))
    return toJson(value)
  })
}

function toJson(value: object) {
  try {
    return JSON.stringify(value) ?? null
  } catch {
    return null
  }
}
