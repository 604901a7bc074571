import { expect, it } from 'vitest'
import { renameFile } from './renameFile'

it.each([
  ['win32', 'EPERM', 3],
  ['win32', 'ENOENT', 1],
  ['linux', 'EPERM', 1],
] as const)('on %s after %s tries %i times to move a file', async (platform, code, tries) => {
  let tried = 0
  const move = async () => {
    if (++tried < 3) throw Object.assign(new Error(code), { code })
  }
  await renameFile('a', 'b', move, platform).catch(() => {})
  expect(tried).toBe(tries)
})
