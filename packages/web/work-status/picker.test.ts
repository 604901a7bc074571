import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { deploymentSettings } from '#common/deployment'
import { logger } from '#common/logger'
import { serviceApi } from '#http'
import type { SavedStatus } from '#http/workStatus'
import { connectService } from '#http/testing/recorder'
import { KWIMCache } from '#im/cache'
import { createTestCache } from '#im/cache/testing/testCache'
import { type Service, startService } from '#service'
import { useUserStore } from '#web/base'
import ChooseOwnness from './ChooseOwnness.vue'
// loaded on first use: here, before a busy machine makes a test wait
import './CreateOwnness.vue'
import './SyncOwnnessSetting.vue'

/** The service is real, and may be slow. */
const eventually = <Found>(look: () => Found) => vi.waitFor(look, { timeout: 20_000 })

const { getWorkStatusList, saveWorkStatus, switchWorkStatus, getWorkStatusSync } = serviceApi.workStatus

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
  Object.assign(deploymentSettings, service.settings)
})
afterAll(() => service.stop())

enableAutoUnmount(afterEach)
beforeEach(() => {
  setActivePinia(createPinia())
  const { accessToken } = service.control.tokens(1001)
  const userInfo = { member_id: '1001', tenant_id: 'home', token: accessToken }
  connectService(service.url, userInfo)
  createTestCache()
  useUserStore().update_userinfo({ userInfo })
  document.body.innerHTML = ''
})

const current = async () => {
  const statuses = await getWorkStatusList()
  return (statuses as { isCurrent: boolean; description: string }[]).find(({ isCurrent }) => isCurrent)
    ?.description
}
const newStatus = (change: Partial<SavedStatus> = {}): SavedStatus => ({
  id: '',
  icon: 'i.png',
  description: '写文档',
  autoReplies: [],
  ustateInfo: {},
  ...change,
})

/** The whole page is searched: dialogs lie beside the picker. */
const buttons = (text: string) =>
  [...document.querySelectorAll('button')].filter(button => button.textContent?.trim() === text)

async function click(text: string) {
  const button = await eventually(() => buttons(text).at(-1) ?? expect.fail(`no button ${text}`))
  button.click()
  await flushPromises()
}

async function open() {
  const picker = mount(ChooseOwnness, { props: { value: false, isMac: false }, attachTo: document.body })
  await picker.setProps({ value: true })
  const chosen = () => picker.findAll('.chosen .description').map(status => status.text())
  await eventually(() => expect(chosen()).toHaveLength(1))
  return {
    picker,
    chosen,
    statuses: () => picker.findAll('.description').map(status => status.text()),
    closed: () => eventually(() => expect(picker.emitted('input')).toEqual([[false]])),
  }
}

it('makes the chosen status the member’s own, and none again', async () => {
  service.control.addRule({ path: '/sorrel-ec-base/user/pc/ustate/list', status: 500, times: 1 })
  const first = await open()
  expect(first.chosen()).toEqual(['无状态'])
  await click('出差中')
  expect(first.chosen()).toEqual(['出差中'])
  service.control.addRule({ path: '/sorrel-ec-base/user/pc/ustate/*', status: 503, times: 1 })
  await click('确定')
  await eventually(() => expect(document.body.textContent).toContain('服务不可用(503)'))
  await click('确定')
  await first.closed()
  expect(await current()).toBe('出差中')
  // without a word from the service, as over a link that has died
  const shown = () => KWIMCache.getRosterManager().get('1001')?.workStatus.description
  await eventually(() => expect(shown()).toBe('出差中'))
  first.picker.unmount()

  const second = await open()
  expect(second.chosen()).toEqual(['出差中'])
  await click('无状态')
  await click('确定')
  await second.closed()
  expect(await current()).toBeUndefined()
})

it('keeps the status that was pressed while the list was on its way', async () => {
  const { picker, chosen, closed } = await open()
  await picker.setProps({ value: false })
  const path = '/sorrel-ec-base/user/pc/ustate/list'
  const isAnswered = vi.spyOn(serviceApi.workStatus, 'getWorkStatusList')
  service.control.addRule({ path, delay: 200, times: 1 })
  await picker.setProps({ value: true })
  await click('出差中')
  await isAnswered.mock.results[0]!.value
  await flushPromises()
  expect(chosen()).toEqual(['出差中'])
  await click('确定')
  await closed()
  expect(await current()).toBe('出差中')
  await switchWorkStatus(0)
})

it('asks before a status that lasts or keeps the phone quiet', async () => {
  const endTime = new Date().setHours(23, 59, 0, 0)
  await saveWorkStatus(newStatus({ ustateInfo: { endTime, immersion: true } }))
  const { picker, closed } = await open()
  await click('写文档')
  await click('确定')
  const question = () => document.querySelector('.confirm-wrapper')?.textContent ?? ''
  expect(question()).toContain('本状态下，开启沉浸模式 23:59')
  await click('取消')
  expect([await current(), picker.emitted('input')]).toEqual([undefined, undefined])

  await eventually(() => expect(question()).toBe(''))
  buttons('确定')[0]!.click()
  await flushPromises()
  await click('确定')
  await closed()
  expect(await current()).toBe('写文档')

  await switchWorkStatus(0)
})

it('deletes a status of the member’s own, and no other', async () => {
  const { picker, statuses, chosen } = await open()
  expect(picker.findAll('.remove')).toHaveLength(1)
  await picker.get('.remove').trigger('click')
  expect(chosen()).toEqual(['无状态'])
  await click('确定')
  await eventually(() => expect(statuses()).not.toContain('写文档'))
  expect(statuses()).toHaveLength(8)
})

it('chooses a status that was just made', async () => {
  const { picker, chosen } = await open()
  await click('添加新状态')
  await click('保存')
  expect(document.querySelector('.icon-button img')?.getAttribute('src')).toContain('/mobileStatus/')
  expect(document.body.textContent).toContain('请填写状态描述')

  const text = document.querySelector('textarea')!
  text.value = '🏖'.repeat(31)
  text.dispatchEvent(new Event('input'))
  await flushPromises()
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('30 / 30')
  await click('保存')
  await eventually(() => expect(chosen()).toEqual(['🏖'.repeat(30)]))
  expect(picker.emitted('input')).toBeUndefined()
})

it('makes a status once, though its saving is not answered at first', async () => {
  const { chosen, statuses } = await open()
  const count = statuses().length
  await click('添加新状态')
  const text = document.querySelector('textarea')!
  text.value = '陪<客户>'
  text.dispatchEvent(new Event('input'))
  const rule = { path: '/sorrel-ec-base/user/pc/ustate/save', status: 502, worksFirst: true, times: 1 }
  service.control.addRule(rule)
  await click('保存')
  await eventually(() => expect(buttons('保存')[0]!.disabled).toBe(false))
  await click('保存')
  await eventually(() => expect(chosen()).toEqual(['陪<客户>']))
  expect(statuses()).toHaveLength(count + 1)
})

it('puts the pictures away for good once one is chosen', async () => {
  const { picker } = await open()
  await click('添加新状态')
  const find = (mark: string) => document.querySelector<HTMLElement>(`[role=dialog] ${mark}`)
  await eventually(() => expect(find('.icon-button')).not.toBeNull())
  vi.useFakeTimers()
  find('.icon-button')!.click()
  await picker.vm.$nextTick()
  find('.grid')!.dispatchEvent(new MouseEvent('mouseenter'))
  find('.cell')!.click()
  await vi.advanceTimersByTimeAsync(1000)
  expect(find('.grid')).toBeNull()
  vi.useRealTimers()
})

it('opens and closes a moment after the last request', async () => {
  const { picker } = await open()
  vi.useFakeTimers()
  $eventbus.$emit('toggleChooseOwnness', true, '70px')
  vi.advanceTimersByTime(299)
  $eventbus.$emit('toggleChooseOwnness', false)
  vi.advanceTimersByTime(299)
  expect(picker.emitted('input')).toBeUndefined()
  vi.advanceTimersByTime(1)
  vi.useRealTimers()
  expect(picker.emitted('input')).toEqual([[false]])
})

it('saves which records become statuses, once the member has seen them', async () => {
  const { picker } = await open()
  const path = '/sorrel-ec-base/user/pc/ustate/sync/get'
  service.control.addRule({ path, status: 500, times: 1 })
  const failed = vi.spyOn(logger, 'error')
  await picker.get('.fs-icon-btn').trigger('click')
  const message = '查询个人状态同步设置失败'
  await eventually(() => expect(failed).toHaveBeenCalledWith(expect.objectContaining({ message })))
  expect(buttons('保存')[0]!.disabled).toBe(true)
  expect(document.querySelectorAll('[role=switch]')).toHaveLength(0)

  await eventually(() => expect(document.querySelectorAll('[role=switch]')).toHaveLength(4))
  document.querySelectorAll<HTMLElement>('[role=switch]')[1]!.click()
  await flushPromises()
  await click('保存')
  await eventually(async () =>
    expect(await getWorkStatusSync()).toEqual({
      scheduleEnable: false,
      leaveEnable: true,
      busiTripEnable: false,
      outOfficeEnable: false,
    }),
  )
})
