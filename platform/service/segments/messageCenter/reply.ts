import type { Call } from '../../http/call'

/** The message centre's own envelope. */
export const centre = (result: unknown = {}) => ({ flag: 0, result })

/** Ids in a query or body: a list, or text with commas. */
export function idsIn(call: Call, name: string): string[] {
  const list = call.texts(name)
  return list.length ? list : call.text(name).split(',').filter(Boolean)
}

/** Whether a time lies between two bounds, each of which may be missing. */
export function isBetween(time: number, from: string, to: string): boolean {
  return time >= (Number(from) || 0) && time <= (Number(to) || Infinity)
}

/** A page of a list, counted from 1. */
export function pageOf<Item>(call: Call, items: Item[]): Item[] {
  const size = Number(call.text('pageSize')) || 20
  const start = ((Number(call.text('pageNo')) || 1) - 1) * size
  return items.slice(start, start + size)
}
