import type { Size } from '#runtime/types'

// Two old records in which a window tells the window manager what may be done with it. The browser writes them
// too, so only what was asked for is changed.

export interface SizeLimits {
  min?: Size | null
  max?: Size | null
}
export interface Permissions {
  frame?: boolean
  resizable?: boolean
  movable?: boolean
  minimizable?: boolean
  maximizable?: boolean
  closable?: boolean
}

const sizeFlags = { userPosition: 1, min: 16, max: 32 }
const sizeFields = 18

/** The size record with these limits, and with the word that its position was chosen by the user. */
export function withLimits(record: number[], { min, max }: SizeLimits) {
  const fields = Array.from({ length: sizeFields }, (_, at) => record[at] ?? 0)
  fields[0]! |= sizeFlags.userPosition
  const set = (flag: number, at: number, size: Size | null | undefined) => {
    if (size === undefined) return
    fields[0] = size ? fields[0]! | flag : fields[0]! & ~flag
    fields[at] = size?.width ?? 0
    fields[at + 1] = size?.height ?? 0
  }
  set(sizeFlags.min, 5, min)
  set(sizeFlags.max, 7, max)
  return fields
}

const frameFlags = { functions: 1, decorations: 2 }
const functions: [keyof Permissions, number][] = [
  ['resizable', 2],
  ['movable', 4],
  ['minimizable', 8],
  ['maximizable', 16],
  ['closable', 32],
]
const allFunctions = 1

/** The frame record with these permissions. */
export function withPermissions(record: number[], permissions: Permissions) {
  const fields = Array.from({ length: 5 }, (_, at) => record[at] ?? 0)
  const { frame } = permissions
  if (frame !== undefined) {
    fields[0]! |= frameFlags.decorations
    fields[2] = frame ? 1 : 0
  }
  if (functions.some(([name]) => permissions[name] !== undefined)) {
    const told = (fields[0]! & frameFlags.functions) !== 0 && (fields[1]! & allFunctions) === 0
    const before = told ? fields[1]! : 62
    fields[0]! |= frameFlags.functions
    fields[1] = functions.reduce((all, [name, bit]) => {
      const allowed = permissions[name] ?? (before & bit) !== 0
      return allowed ? all | bit : all & ~bit
    }, 0)
  }
  return fields
}
