/*
 * Mounts the schedule view with a stub in place of the web container and checks which messages
 * reach the calendar, in what order and how often. Tests speak to the view from three sides: the
 * address it is opened with, the event bus and the tenant store. `says` plays the calendar's own
 * messages, and `posted` collects what is handed over. Nothing but a refresh may be posted before
 * `onLoad`, so each test decides when the calendar listens. `posted`, `shown` and the Pinia store
 * are made anew before each test.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { setCache } from '#im/cache/cache'
import { pageQuery, useTenantStore } from '#web/base'
import { addressQuery } from '#web/base/pageQuery'
import WebContainer from '#web/shared/web-container/WebContainer.vue'
import ScheduleView from './ScheduleView.vue'

// Turns member id 1 into `u1`, which the group test expects as `vltUserId`.
vi.mock('#http/callbacks/memberIds', () => ({ getVltIdsByMemberIds: async () => ({ 1: 'u1' }) }))
enableAutoUnmount(afterEach)
const path = '/main/schedule'

let posted: Record<string, unknown>[]
/** Where the web view is. */
let shown: string
beforeEach(() => {
  posted = []
  shown = 'file:///calendar/index.html'
  setActivePinia(createPinia())
})

async function open(query: Record<string, unknown> = {}) {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any(.*)', component: { render: () => null } }],
    stringifyQuery: addressQuery,
  })
  // The address has to be in place before mounting, because the view reads its request from the
  // route.
  await router.push({ path, query: pageQuery(query) })
  const host = {
    name: 'WebContainer',
    props: ['src'],
    emits: ['message'],
    setup(_: object, { expose }: { expose: (operations: object) => void }) {
      expose({
        postMessage: (record: never) => posted.push(record),
        loadURL: () => {},
        // Without a webview the focus call after a post is skipped.
        getWebview: () => undefined,
        hostedPage: { address: () => shown },
      })
      return () => null
    },
  }
  const view = mount(ScheduleView, { global: { plugins: [router], stubs: { WebContainer: host } } })
  await flushPromises()
  const says = async (type: string) => {
    view.findComponent(WebContainer).vm.$emit('message', { type })
    await flushPromises()
  }
  return { router, says }
}

const detail = (id: string) => ({ type: 'showScheduleDetail', id, curDate: 1_800_000_000 })
const ask = async (id: string) => {
  $eventbus.$emit('switchTargetSchedule', { id, date: 1_800_000_000 })
  await flushPromises()
}
/**
 * Arriving at a loaded calendar posts a refresh as well, which says nothing about requests, so it
 * is left out.
 */
const asked = () => posted.filter(({ type }) => type !== 'refreshCalendar')

it('hands over the newest request once the calendar listens, and none again after a reload', async () => {
  const scheduleParam = JSON.stringify({ type: 'detail', id: 'first' })
  const { router, says } = await open({ url: path, scheduleParam })
  // A request from the bus drops the one from the address, and the third then replaces the second,
  // so one is left waiting.
  await ask('second')
  await ask('third')
  expect(posted).toEqual([])
  // `onLoad` from a page at another address is ignored: the request goes on waiting and is not
  // lost.
  shown = 'https://evil.example/'
  await says('onLoad')
  expect(posted).toEqual([])
  shown = 'file:///calendar/index.html'
  await says('onLoad')
  expect(posted).toEqual([detail('third')])

  // The reload makes the calendar unready again, so `fourth` waits for the next `onLoad`; the one
  // after that finds nothing left.
  $eventbus.$emit('reloadWebContent')
  await ask('fourth')
  await says('onLoad')
  await says('onLoad')
  expect(asked()).toEqual([detail('third'), detail('fourth')])
  expect(router.currentRoute.value.fullPath).not.toContain('scheduleParam')
})

it.each([
  [{ scheduleParam: { teamId: 't' } }, { type: 'showTeamDetail', teamId: 't' }],
  [{ scheduleParam: { extParams: { a: 1 } } }, { type: 'showTeamDetail', data: { a: 1 } }],
  [{ scheduleParam: '{"type":"edit","id":5}' }, { type: 'EDIT_SCHEDULE', id: 5 }],
  [
    { isShowCreate: true, message: { data: { content: '周会' } } },
    { type: 'showFullCreate', txt: '周会' },
  ],
])('carries out what it was opened for: %j', async (query, payload) => {
  // The request is set aside at opening and taken out of the address, so leaving the page does not
  // lose it and the second `onLoad` does not repeat it.
  const { router, says } = await open(query)
  // the user does not wait for it
  await router.push('/main/im/0/0/0')
  await says('onLoad')
  await says('onLoad')
  expect(asked()).toEqual([payload])
})

it('begins one appointment for a group, without its robots', async () => {
  const members = [{ id: '1', roster: { name: '张三', photo: 'p' } }, { id: 'robot_1' }]
  const group = { id: 'g', name: '项目组', getGid: () => '7', getAll: () => members }
  setCache({ getGroupManager: () => ({ get: (id: string) => (id === 'g' ? group : undefined) }) } as never)
  const { says } = await open({ isBuildSchedule: 'true', groupId: 'g' })
  await says('onLoad')
  // A reload after the delivery must not begin a second appointment, as the request was used up by
  // the first `onLoad`.
  $eventbus.$emit('reloadSchedule', {})
  await flushPromises()
  await says('onLoad')
  const invited = [{ avatar: 'p', userName: '张三', vltUserId: 'u1' }]
  const data = { imGroupId: 'g', gid: '7', groupName: '项目组', members: invited }
  expect(asked()).toEqual([{ type: 'BUILD_SCHEDULE', data }])
})

it('empties the record of another window only when that was handed over', async () => {
  const { says } = await open()
  const tenant = useTenantStore()
  await says('onLoad')
  tenant.setScheduleData({ type: 'x' })
  await flushPromises()
  expect([asked(), tenant.scheduleData]).toEqual([[{ type: 'x' }], {}])
  $eventbus.$emit('reloadWebContent')
  // The calendar is reloading, so the record waits and stays in the store until `onLoad` delivers
  // it.
  tenant.setScheduleData({ type: 'y' })
  await flushPromises()
  expect(tenant.scheduleData).toEqual({ type: 'y' })
  await says('onLoad')
  expect([asked().at(-1), tenant.scheduleData]).toEqual([{ type: 'y' }, {}])
})
