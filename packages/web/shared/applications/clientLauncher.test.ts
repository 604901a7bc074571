import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { appConfig, envFlags } from '#common/appConfig'
import { pageActions } from '#common/pageActions'
import { storage } from '#common/storage'
import { FakeClock } from '#common/testing/fakeClock'
import { fakeShell } from '#common/testing/fakeShell'
import { connectStore, useUserStore } from '#web/base'
import { createLauncher } from './clientLauncher'

const opened: string[] = []
const files = new Set<string>()
/** Whether the system has a program for the launcher's links. */
let isThere = false
let registry = ''
const fetched = vi.fn(async ({ path }: { path: string }) => {
  files.add(path)
  return path
})

const flushed = async () => {
  for (let turn = 0; turn < 40; turn++) await Promise.resolve()
}
let clock: FakeClock
const launch = '> vexlo://sso:SECRET'

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1', vlt_access_token: 'SECRET' } })
  useUserStore().update_user_setting({ downloadLocation: '/down' })
  Object.assign(appConfig, { vexlo: { macUrl: 'http://x/mac', winUrl: 'http://x/win' } })
  const shell = fakeShell({
    'fs-exists': path => files.has(path),
    'shell-openItem': ({ fullPath }) => void opened.push(fullPath),
    'shell-openExternal': ({ url }) => (opened.push(`> ${url}`), { ok: isThere, via: '' }),
    'regedit-list': key => {
      if (!registry) throw new Error('no such key')
      return { [key]: { values: { '': { value: registry, type: 'REG_SZ' } } } }
    },
  })
  Object.assign(globalThis, shell)
  pageActions.fetchFile.ownedBy(async () => fetched)
  fetched.mockClear()
  clock = new FakeClock()
  storage.clear()
  opened.length = 0
  files.clear()
  isThere = false
})
afterEach(() => {
  Object.assign(envFlags, { windows: false })
  document.body.innerHTML = ''
})

it('installs the program when it is missing, and tries to start it while the user does so', async () => {
  const launcher = createLauncher(clock)
  await launcher.open()
  expect(opened).toEqual([launch, '/down/Vexlo.exe', launch])
  for (let tries = 0; tries < 9; tries++) {
    clock.advance(2000)
    await flushed()
  }
  expect(opened).toHaveLength(2 + 5)

  // The installer is there for the next time, until somebody deletes it.
  await launcher.open()
  expect(fetched).toHaveBeenCalledTimes(1)
  files.clear()
  await launcher.open()
  expect(fetched).toHaveBeenCalledTimes(2)

  launcher.leave()
  opened.length = 0
  clock.advance(9000)
  await flushed()
  expect(opened).toEqual([])
})

it('fetches the installer once for two clicks, and again after a failure', async () => {
  fetched.mockRejectedValueOnce(new Error('no network'))
  await Promise.all([createLauncher(clock).open(), createLauncher(clock).open()])
  expect(fetched).toHaveBeenCalledTimes(1)
  expect(document.body.textContent).toContain('下载vexlo失败，请重试')
  await createLauncher(clock).open()
  expect(opened).toContain('/down/Vexlo.exe')
})

it.each([
  ['"C:\\Maker\\Vexlo.exe" "%1"', [launch]],
  ['C:\\Gone\\Vexlo.exe %1', ['/down\\Vexlo.exe', launch]],
  ['', ['/down\\Vexlo.exe', launch]],
])('asks the registry of Windows first: %s', async (command, expected) => {
  Object.assign(envFlags, { windows: true })
  registry = command
  files.add('C:\\Maker\\Vexlo.exe')
  isThere = true
  await createLauncher(clock).open()
  expect(opened).toEqual(expected)
})

it('tells a user without an identity token so', async () => {
  useUserStore().update_userinfo({ userInfo: { member_id: '1' } })
  await createLauncher(clock).open()
  expect(document.body.textContent).toContain('该应用暂时不支持RQ账号使用')
  expect(opened).toEqual([])
})
