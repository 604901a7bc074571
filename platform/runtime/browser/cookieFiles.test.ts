import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { expect, it } from 'vitest'
import { refuseInKnownFiles } from './cookieFiles'

it('lets the browser, which has the file open, store only cookies that are to stay', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'cookies-'))
  mkdirSync(join(profile, 'Default'))
  const file = join(profile, 'Default/Cookies')
  const browser = new Sqlite(file)
  browser.exec('CREATE TABLE cookies(name TEXT NOT NULL,is_persistent INTEGER NOT NULL,priority INTEGER)')
  const store = browser.prepare('INSERT INTO cookies VALUES (?, ?, 1)')
  const names = () => browser.prepare('SELECT name FROM cookies').pluck().all()
  store.run('log-in', 0)
  store.run('language', 1)
  for (let times = 0; times < 2; times++) {
    await refuseInKnownFiles(profile)
    expect(() => store.run('log-in', 0)).toThrow('CHECK')
    expect(names()).toEqual(['language'])
  }
  store.run('theme', 1)
  expect(names()).toEqual(['language', 'theme'])
  expect(browser.pragma('integrity_check', { simple: true })).toBe('ok')
})
