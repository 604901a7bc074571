import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { MobileContainer } from './container'
import { openHelper } from './helper'

const page = readFileSync(join(import.meta.dirname, '../helper.html'), 'utf8')
const hosts = { domain: { domainUrl: 'https://dov-daily.firm.example' } }
const text = (id: string) => document.getElementById(id)!.textContent!
const press = (id: string) => document.getElementById(id)!.click()

beforeEach(() => {
  vi.useFakeTimers()
  document.body.innerHTML = /<body>(.*)<script/s.exec(page)![1]!
})
afterEach(() => void vi.useRealTimers())

/** A phone's client, and the developer's machine behind its requests. */
function open(own: Partial<MobileContainer> = {}, vltToken: string | undefined = 'TOKEN') {
  const preferences: Record<string, string> = {}
  const said = vi.fn()
  const removed = vi.fn(() => ({ status: true }))
  const reload = vi.fn()
  let answer: Parameters<MobileContainer['ajax']>[1]
  const ajax = vi.fn((_request: object, tell: typeof answer) => void (answer = tell))
  const api: MobileContainer = {
    systemType: 'android',
    boxDir: '/data/client/box',
    getInterfaceStyle: () => 'dark',
    getMultiDataCenterConfig: ({ success }) => success?.(hosts),
    gainUserInfo: ({ success }) => success?.({ qzName: '<b>星河</b>' }),
    getPrefs: ({ key }) => preferences[key],
    setPrefs: ({ key, value }) => void (preferences[key] = value),
    toast: ({ msg }) => said(msg),
    alert: ({ title, msg }, closed) => {
      said(title, msg)
      closed?.()
    },
    showProgress() {},
    hideProgress() {},
    ajax,
    require: () => ({ rmdirSync: removed }),
    ...own,
  }
  openHelper(api, { getUserVLTInfo: ({ success }) => success?.({ vltToken }) }, reload)
  return { preferences, said, removed, reload, ajax, answer: (body?: object) => answer(body, 'lost') }
}

it('tells the developer’s machine who is signed in and where', () => {
  const { ajax, answer, said, reload } = open()
  expect(text('state')).toBe('当前环境：daily当前租户：<b>星河</b>配置名称：<b>星河</b>.js')
  press('nextBtn')
  const info = expect.objectContaining({ host: hosts.domain.domainUrl, vltAccessToken: 'TOKEN', hosts })
  expect(ajax.mock.lastCall?.[0]).toMatchObject({
    url: `${location.origin}/sendInfo`,
    data: { body: { name: '<b>星河</b>', info } },
  })
  answer()
  expect(said).toHaveBeenLastCalledWith(undefined, '"lost"')
  answer({ msg: '已保存', duration: 500, reload: true })
  vi.advanceTimersByTime(499)
  expect(reload).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(reload).toHaveBeenCalledOnce()
  answer({ msg: '请重启服务' })
  expect(said).toHaveBeenLastCalledWith('需要重启', '请重启服务')
  expect(reload).toHaveBeenCalledTimes(2)
})

it.each([
  ['请先获取信息', open.bind(undefined, { getMultiDataCenterConfig: ({ fail }) => fail?.('no') })],
  ['请先获取 token', open.bind(undefined, {}, '')],
])('sends nothing incomplete: %s', (message, start) => {
  const { ajax, said } = start()
  press('nextBtn')
  expect(said).toHaveBeenLastCalledWith(message)
  expect(ajax).not.toHaveBeenCalled()
})

it('chooses who gives out pages and cards, and clears those on the phone alone', () => {
  const { preferences, removed, said } = open()
  press('useLocal')
  expect(preferences.useLocalServer).toBe(location.origin)
  press('useRemote')
  expect(preferences.useLocalServer).toBe('')
  press('clear')
  expect(removed).toHaveBeenCalledWith({ path: '/data/client/files/pemmoLight/' })

  document.getElementById('clear')!.replaceWith(document.getElementById('clear')!.cloneNode(true))
  const other = open({ boxDir: '/Documents/wgt' })
  press('clear')
  expect(other.removed).not.toHaveBeenCalled()
  expect([said.mock.lastCall, other.said.mock.lastCall]).toEqual([['清空成功'], ['清空失败']])
})
