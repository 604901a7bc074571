import type { Database } from 'better-sqlite3'

const link = /(https?|ftp|file):\/\//
const number = /\d+(,\d+)*(\.\d+)?/g

/** What SQL text may call beside SQLite's own functions. */
export function registerCustomFunc(connection: Database) {
  /** 1 when the text holds a link. */
  connection.function('regexp', { deterministic: true }, (text: unknown) =>
    link.test(String(text)) ? 1n : 0n,
  )
  /** Numbers without their thousands separators: 1,234.50 → 1234.50. */
  connection.function('regexp_replace', { deterministic: true }, (text: unknown) =>
    text === null ? null : String(text).replace(number, digits => digits.replaceAll(',', '')),
  )
}
