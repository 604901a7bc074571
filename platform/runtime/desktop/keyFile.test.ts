/*
 * Checks with real files in a new temporary folder that callers share one key and that damaged
 * files give way.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { keyInFile } from './keyFile'

it('makes one key for all who ask at once, and a new one for a file that holds none', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'key-')), 'key')
  const [first, second] = await Promise.all([keyInFile(file), keyInFile(file)])
  expect(first).toEqual(second)
  // Empty, all zeros, and 27 bytes where 32 are needed: none of them counts as a key.
  for (const damaged of [Buffer.alloc(0), Buffer.alloc(32), first.subarray(5)]) {
    writeFileSync(file, damaged)
    const made = await keyInFile(file)
    expect(made).toHaveLength(32)
    expect(made).not.toEqual(first)
    expect(await keyInFile(file)).toEqual(made)
  }
})
