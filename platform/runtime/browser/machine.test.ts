import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { behindLauncher } from './machine'

const root = mkdtempSync(join(tmpdir(), 'machine-'))
const at = (path: string) => join(root, path)
for (const file of ['usr/bin/chromium', 'usr/bin/mine', 'usr/lib/chromium/chromium', 'snap/bin/chromium']) {
  mkdirSync(dirname(at(file)), { recursive: true })
  writeFileSync(at(file), '')
}
afterAll(() => rmSync(root, { recursive: true }))

it.each([
  ['a launcher by its name', 'chromium', ['none', 'usr/bin'], at('usr/lib/chromium/chromium')],
  ['a launcher by its path', at('usr/bin/chromium'), [], at('usr/lib/chromium/chromium')],
  ['another browser that comes first', 'chromium', ['snap/bin', 'usr/bin'], 'chromium'],
  ['a program of the user beside the launcher', at('usr/bin/mine'), [], at('usr/bin/mine')],
])('finds what to start for %s', (_case, program, folders, started) => {
  expect(behindLauncher(program, folders.map(at).join(delimiter))).toBe(started)
})
