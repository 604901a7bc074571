import { isWhateType } from './valueChecks'

/** Copies what the target lacks; with `overwrite` everything. */
function extend(target: unknown, source: unknown, overwrite?: boolean): unknown {
  if (!isWhateType(target, 'Object')) return target
  if (Array.isArray(source)) {
    for (const part of source) extend(target, part, overwrite)
    return target
  }
  const record = target as Record<string, unknown>
  for (const [key, value] of Object.entries(source ?? {})) {
    if (overwrite === true || !record[key]) record[key] = value
  }
  return target
}

export const KWIMUtil = {
  isWhateType,
  extend,
  /** The page's lasting storage. */
  localstorage: {
    getItem: (key: string) => localStorage.getItem(key) ?? undefined,
    setItem: (key: string, value: unknown) => localStorage.setItem(key, String(value)),
    removeItem: (key: string) => localStorage.removeItem(key),
  },
}
