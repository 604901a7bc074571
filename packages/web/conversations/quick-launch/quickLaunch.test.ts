import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { WebDialogOptions } from '#common/hostedPages'
import { pageActions } from '#common/pageActions'
import { ServiceError, serviceApi } from '#http'
import { config, connectStore } from '#web/base'
import FsAddBar from './FsAddBar.vue'
import { openCreateSchedule } from './quickActions'

enableAutoUnmount(afterEach)

const plugins = vi.spyOn(serviceApi.common, 'getPluginList')
const plugin = (name: string, pcUrl: string) => ({
  name,
  pcUrl,
  icon: '',
  serviceCode: name,
  appType: 1,
  pcOpenType: 2,
})
const refused = new ServiceError({ code: 1, message: '服务异常' })

beforeEach(() => {
  // One millisecond past ten, so the next whole hour is eleven.
  vi.useFakeTimers({ now: new Date(2026, 4, 14, 10, 0, 0, 1) })
  setActivePinia(createPinia())
  connectStore()
})
afterEach(() => vi.useRealTimers())

it('offers what the service allows on this system, and never keeps the user waiting', async () => {
  Object.assign(config.platform, { isLinux: true })
  const bar = mount(FsAddBar)
  const names = () => bar.findAll('.entry').map(entry => entry.text())
  const click = async (selector: string) => {
    await bar.get(selector).trigger('click')
    await flushPromises()
  }
  // Holds back the service's reply until the test calls answer, which shows the menu while it is
  // still waiting.
  let answer: (plugins: unknown) => void = () => {}
  plugins.mockImplementationOnce(() => new Promise(done => (answer = done as typeof answer)))
  await click('.quick-launch-button')
  expect(names()).toEqual([])
  // Nothing is shown at first; after 300 ms without a reply the three default entries step in.
  await vi.advanceTimersByTimeAsync(300)
  expect(names()).toEqual(['发起群聊', '添加好友', '新建日程'])
  const links = [
    'drumlet://korvaneCast',
    'drumlet://joinMeeting',
    'drumlet://launchMeeting',
    'https://a.example',
  ]
  // Each name is the last part of its link. Of the four, casting and joining a meeting are not
  // offered on Linux, so two remain and replace the defaults.
  answer(links.map(link => plugin(link.split('/').at(-1)!, link)))
  await flushPromises()
  expect(names()).toEqual(['launchMeeting', 'a.example'])

  const launched = vi.fn()
  pageActions.launchApp.ownedBy(async () => launched)
  await click('.entry:last-child')
  expect(launched.mock.lastCall![0]).toMatchObject({ moduleType: 6, url: 'https://a.example' })
  expect(bar.find('.quick-launch').exists()).toBe(false)

  // A refused request must also lead to the default entries, this time without a delay to step
  // through.
  plugins.mockResolvedValueOnce(refused as never)
  await click('.quick-launch-button')
  expect(names()).toHaveLength(3)

  // by the keyboard: it would wait behind the dialog for a pointer to leave it
  pageActions.openAddFriends.ownedBy(async () => () => {})
  // The second default entry is the one for adding friends, whose closing is onLeave. No pointer
  // leaves here, and yet the menu has to be gone after 300 ms.
  await click('.entry:nth-child(2)')
  await vi.advanceTimersByTimeAsync(300)
  expect(bar.find('.quick-launch').exists()).toBe(false)
})

it('hands a new appointment its hour, and asks once for the page that makes it', async () => {
  const dialogs: WebDialogOptions[] = []
  pageActions.openWebDialog.ownedBy(async () => options => (dialogs.push(options), { close() {} }))
  const urls = vi
    .spyOn(serviceApi.common, 'getCreateScheduleUrl')
    .mockResolvedValueOnce(refused as never)
    .mockResolvedValue({ pcUrl: { shortCutCreateUrl: 'https://s.example/add' } })
  for (const title of ['一', '二', '三']) await openCreateSchedule({ title })
  // The refused first answer is not remembered, so the second opening asks again. Its good answer
  // serves the third, which makes two requests for three dialogs.
  expect(urls).toHaveBeenCalledTimes(2)
  expect(dialogs.map(({ url }) => url)).toEqual([
    expect.stringContaining('txl-add-schedule'),
    'https://s.example/add',
    'https://s.example/add',
  ])
  const page = { postMessage: vi.fn() }
  dialogs[0]!.callback!({ type: 'onLoad' }, page as never)
  // The expected start is eleven o'clock, divided by 1000 because the page is given seconds.
  const startTime = new Date(2026, 4, 14, 11).getTime() / 1000
  expect(page.postMessage).toHaveBeenCalledWith({
    type: 'PCTXLAddSchedule',
    data: { title: '一', startTime, endTime: startTime + 3600 },
  })
})
