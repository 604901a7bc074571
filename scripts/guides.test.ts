/*
 * Looks in each guide for paths between backticks and fails with the list of those that lead to no
 * file or folder.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'

const root = join(import.meta.dirname, '..')
/** Where the guides' paths begin. */
const starts = [
  '',
  'packages',
  'packages/web',
  'app/main',
  'app/renderer',
  'app/renderer/vpa',
  'persistent_src',
  'platform/service',
]
/** Those in capitals lie on the user's computer. */
const paths = /`(?!RESOURCES)(\w[\w.-]*(?:\/[\w.-]+)+)`/g

it.each(['README.md', 'CONTRIBUTING.md', 'WHERE.md', 'OPERATING.md'])(
  '%s names files that are there',
  name => {
    const named = [...readFileSync(join(root, name), 'utf8').matchAll(paths)].map(([, path]) => path!)
    // Without a match the check below would pass on an empty list.
    expect(named.length).toBeGreaterThan(0)
    // A path may leave out its .ts ending and begin at any of the starts; scripts/build.js is
    // found from the root as it stands.
    const isThere = (path: string) =>
      starts.some(start => ['', '.ts'].some(ending => existsSync(join(root, start, path + ending))))
    expect(named.filter(path => !isThere(path))).toEqual([])
  },
)
