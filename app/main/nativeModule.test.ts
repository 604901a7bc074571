import { writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { fakeShell } from '#main/testing/fakeShell'
import { loadNativeModule } from './nativeModule'

const real = createRequire(import.meta.url).resolve('better-sqlite3/build/Release/better_sqlite3.node')

it('gives what a plug-in offers, and nothing for one that is missing or damaged', () => {
  const { shell, log, profile } = fakeShell()
  const load = (file: string) => loadNativeModule(file, shell.loggers.logger)
  writeFileSync(join(profile, 'damaged.node'), 'no program')

  expect(load(real)).toHaveProperty('Database')
  expect(load(join(profile, 'missing.node'))).toEqual({})
  expect(load(join(profile, 'damaged.node'))).toEqual({})
  expect(log.map(({ message }) => message)).toEqual(['node 模块加载完成', 'node 模块加载失败'])
})
