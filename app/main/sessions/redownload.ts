import { existsSync } from 'node:fs'
import { dirname } from 'node:path'

const lifetime = 30_000

/**
 * Addresses that are about to be downloaded again: the next download of one goes to its earlier path, without a
 * dialog.
 */
export function createRedownloads(now: () => number = Date.now) {
  const marks = new Map<string, { savePath: string; ts: number }>()
  return {
    mark(url?: string, savePath?: string) {
      if (url && savePath) marks.set(url, { savePath, ts: now() })
    },
    /** The path of the first marked address of the redirects. Its mark is used up, also when it is too old. */
    consume(chain: readonly string[]): string | undefined {
      const url = chain.find(address => marks.has(address))
      const found = url === undefined ? undefined : marks.get(url)
      if (url === undefined || !found) return undefined
      marks.delete(url)
      const valid = now() - found.ts <= lifetime && existsSync(dirname(found.savePath))
      return valid ? found.savePath : undefined
    },
  }
}
export type Redownloads = ReturnType<typeof createRedownloads>
