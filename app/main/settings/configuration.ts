import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeWhole } from '#main/files/writeWhole'
import type { Configuration } from '#main/types'

type Values = Record<string, unknown>
type Edit = (values: Values) => void

/** Nothing can be read of a missing or damaged file, which the next change replaces. */
function read(path: string): Values {
  try {
    const found: unknown = JSON.parse(readFileSync(path, 'utf8'))
    return typeof found === 'object' && found !== null && !Array.isArray(found) ? (found as Values) : {}
  } catch {
    return {}
  }
}

/** The preferences files of the folder. Changes of one file wait for each other, so that none is lost. */
export function createConfigurations(folder: string) {
  const lastChange = new Map<string, Promise<void>>()
  /** Changes that the file does not have yet. */
  const unwritten = new Map<string, Set<Edit>>()

  /** The file as it will be. */
  function readNewest(path: string) {
    const values = read(path)
    for (const edit of unwritten.get(path) ?? []) edit(values)
    return values
  }

  const open = (fileName = 'Preferences_'): Configuration => {
    const path = join(folder, fileName)
    let values: Values | undefined

    const change = (edit: Edit) => {
      const waiting = unwritten.get(path) ?? new Set()
      unwritten.set(path, waiting.add(edit))
      values = undefined
      const save = async () => {
        const latest = read(path)
        edit(latest)
        try {
          await writeWhole(path, JSON.stringify(latest, null, 2))
        } finally {
          waiting.delete(edit)
          values = undefined
        }
      }
      const changed = (lastChange.get(path) ?? Promise.resolve()).then(save, save)
      lastChange.set(path, changed)
      return changed
    }

    return {
      get: key => {
        values ??= readNewest(path)
        return Object.hasOwn(values, key) ? values[key] : undefined
      },
      set: (key, value) => change(latest => Object.assign(latest, { [key]: value })),
      remove: key => change(latest => void delete latest[key]),
    }
  }

  return {
    open,
    /** Ends when everything is written. */
    settled: () => Promise.allSettled(lastChange.values()),
  }
}
