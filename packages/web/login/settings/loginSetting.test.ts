import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { DotEnvAnswer } from '#main/types'
import type { NetProxySetting } from '#constant/records'
import { envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { storage } from '#common/storage'
import { startLoginStage } from '../testing/loginStage'
import { loginSettingDialog } from './loginSettingDialog'

const home = 'https://home.example'
const abroad = 'https://abroad.example'
const savedProxy: NetProxySetting = {
  useNetProxy: 1,
  address: '10.0.0.1',
  port: 3128,
  username: 'u',
  password: 'p',
}

beforeEach(() => {
  vi.useFakeTimers()
  deploymentSettings.stages.production.dovHost = `${home}/`
  deploymentSettings.overseasDomain = abroad
})
afterEach(() => {
  loginSettingDialog.close()
  Object.assign(envFlags, { privateStage: false, alpha: false })
  Object.assign(globalThis, { processEnv: undefined })
  vi.useRealTimers()
})

interface Start {
  environment?: Record<string, string>
  flags?: Partial<typeof envFlags>
  isSwitchOn?: boolean
  proxy?: NetProxySetting
  written?: DotEnvAnswer
  userData?: string
  /** Whether somebody has signed in here. */
  isUsed?: boolean
}

async function open({
  environment = {},
  flags,
  isSwitchOn,
  proxy,
  written = { status: 'success' },
  userData = '/data',
  isUsed = true,
}: Start = {}) {
  globalThis.processEnv = environment
  Object.assign(envFlags, flags)
  const stage = startLoginStage({
    'get-file-cache': () => isSwitchOn,
    'get-net-proxy': async () => proxy,
    'update-dot-env': async () => written,
    'set-net-proxy': async () => {},
    'app-getPath': () => userData,
    'fs-exists': () => isUsed,
    'app-quitAndRelaunch': async () => {},
  })
  storage.set('anything', 'of the old service')
  loginSettingDialog.show()
  await flushPromises()
  const dialog = () => document.querySelector('[role=dialog]')!
  const click = async (text: string, within: ParentNode = dialog()) => {
    ;[...within.querySelectorAll<HTMLElement>('button, label')]
      .find(each => each.textContent.includes(text))!
      .click()
    await flushPromises()
  }
  return {
    dialog,
    click,
    tabs: () => [...dialog().querySelectorAll('[role=tab]')].map(tab => tab.textContent),
    chosen: () => dialog().querySelector('[aria-checked=true]')?.textContent,
    /** Answers the question that a new server raises, too. */
    async save(answer?: string) {
      await click('保存')
      if (answer) await click(answer, document.querySelector('.confirm-wrapper')!)
      await vi.advanceTimersByTimeAsync(600)
    },
    /** What the shell was asked to change, in order. */
    changes: () =>
      stage.calls
        .filter(({ name }) => /^(update|set)-|^fs-rm|^app-quit/.test(name))
        .map(({ name, args }) => [name, ...args]),
  }
}

it.each<[string, Start, string]>([
  ['a production build', {}, '切换数据中心'],
  ['one with the environment switch on', { isSwitchOn: true }, '切换环境'],
  ['a test build', { flags: { alpha: true } }, '切换环境'],
  ['a private build', { flags: { privateStage: true }, isSwitchOn: true }, '服务器地址'],
])('offers in %s the server that can be chosen there', async (_, start, tab) => {
  const { tabs } = await open(start)
  expect(tabs()).toEqual([tab, '网络代理设置'])
})

it('writes the server and the proxy, forgets what was of the old service, and starts again', async () => {
  const { click, chosen, save, changes } = await open({ proxy: savedProxy })
  expect(chosen()).toContain('国内数据中心')
  await click('海外数据中心')
  expect(chosen()).toContain('使用中')
  await save('取消')
  expect([changes(), storage.get('anything')]).toEqual([[], 'of the old service'])
  await save('确定')
  expect(changes()).toEqual([
    ['update-dot-env', [{ key: 'KORVANE_DOMAIN', value: abroad }]],
    ['set-net-proxy', savedProxy],
    ['fs-rm', { path: '/data/sqlite' }],
    ['app-quitAndRelaunch'],
  ])
  expect(storage.get('anything')).toBeUndefined()
})

it.each<[string, Start, object]>([
  [
    'one slash less of an address',
    { flags: { privateStage: true }, environment: { KORVANE_DOMAIN: 'https://own.example//' } },
    { key: 'KORVANE_DOMAIN', value: 'https://own.example/' },
  ],
  [
    'the stage that is in use when none was ever chosen',
    { isSwitchOn: true },
    { key: 'KORVANE_STAGE', value: 'production' },
  ],
  [
    'no address that the deployment itself gives',
    { environment: { KORVANE_DOMAIN: home } },
    { key: 'KORVANE_DOMAIN', value: '' },
  ],
])('writes %s', async (_, start, entry) => {
  const { save, changes } = await open(start)
  await save()
  expect(changes()[0]).toEqual(['update-dot-env', [entry]])
})

it('touches nothing when the server could not be written', async () => {
  const { save, changes, dialog } = await open({ written: { status: 'failed', path: '/data', e: 'EACCES' } })
  await save()
  expect(changes().map(([name]) => name)).toEqual(['update-dot-env'])
  expect(storage.get('anything')).toBe('of the old service')
  expect(document.body.textContent).toContain('配置未能保存')
  expect(dialog().querySelector('.theme-btn')!.hasAttribute('disabled')).toBe(false)
})

it('leaves everybody his data when the server stays', async () => {
  const { click, save, changes } = await open({ proxy: savedProxy })
  await click('网络代理设置')
  await click('关闭')
  await save()
  expect(changes().map(([name]) => name)).toEqual(['update-dot-env', 'set-net-proxy', 'app-quitAndRelaunch'])
  expect(storage.get('anything')).toBe('of the old service')
})

it.each([{ userData: '' }, { isUsed: false }])(
  'asks nothing, and removes no folder, with %j',
  async start => {
    const { click, save, changes } = await open(start)
    await click('海外数据中心')
    await save()
    expect(changes().map(([name]) => name)).toEqual([
      'update-dot-env',
      'set-net-proxy',
      'app-quitAndRelaunch',
    ])
  },
)
