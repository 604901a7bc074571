/*
 * Checks which installed browser is preferred on Windows, with empty files in a temporary folder
 * as the programs, so it runs on any system.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { findInstalledBrowser } from './setup.js'

const root = mkdtempSync(join(tmpdir(), 'setup-'))
afterAll(() => rmSync(root, { recursive: true }))

it('takes the browser that Windows brings, until the user has one that fits better', () => {
  const env = { LOCALAPPDATA: join(root, 'own'), 'ProgramFiles(x86)': join(root, 'x86') }
  // Edge stays in place when Chromium is added, so the second round shows that Chromium wins over
  // it.
  for (const name of ['x86/Microsoft/Edge/Application/msedge.exe', 'own/Chromium/Application/chrome.exe']) {
    const file = join(root, name)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, '')
    expect(findInstalledBrowser('win32', env)).toBe(file)
  }
})
