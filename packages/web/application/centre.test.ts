/*
 * Mounts the whole application centre with a router, a database and a local service, and checks
 * what the user gets to read. The service answers by the last part of the path and puts the space
 * from the request's header into the names, so each tile shows which space it came from. `isDown`
 * fails every request, while removing one entry of `answers` fails that request alone.
 * `enterCentre` mounts the view at once; `open` also waits until both lists are there.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import { connectService, startRecorder } from '#http/testing/recorder'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useCommonStore, useUserStore } from '#web/base'
import ApplicationView from './ApplicationView.vue'

enableAutoUnmount(afterEach)

let isDown = false
const app = (serviceCode: string) => ({ serviceCode, serviceName: `名${serviceCode}` })
const answers: Record<string, (space: string) => unknown> = {
  serviceVO: space => [app(`common${space}`)],
  // One category with two applications: `AbC` is the same in each space, the other one carries the
  // space in its name.
  application: space => ({
    content: {
      domain: [{ id: '1', name: `C${space}`, code: '', type: 1, sub: [app('AbC'), app(`x${space}`)] }],
    },
  }),
  banner: () => [{ id: 1, filePath: 'https://f.example/1.png', url: 'a.example' }],
  superAdmin: () => true,
  version: () => ({ hasNew: true }),
}
const service = await startRecorder(({ path, headers }) => {
  // A path without an entry gives `undefined` and is answered as an error below, just as when the
  // service is down.
  const data = answers[path.split('/').at(-1)!]?.(headers.tenantid!)
  return { body: isDown || data === undefined ? { code: 500, message: 'busy' } : { code: 0, data } }
})
afterAll(() => service.stop())
const count = (part: string) => service.requests.filter(({ path }) => path.endsWith(part)).length

let database: ReturnType<typeof openDatabase>
/**
 * Changes only the user in the store. The view learns of the new space by the `onSpaceChanged`
 * event, which a test has to emit itself.
 */
const enter = (space: string) =>
  useUserStore().update_userinfo({
    userInfo: { member_id: '1001', token: 'T', vlt_user_id: 'v1', tenant_id: space, qz_id: space },
  })

// The order matters: the stores need an active Pinia, and the user has to be entered before the
// database, whose host reads the user from the store. The recorded requests are cleared so that
// each test counts its own.
beforeEach(() => {
  connectService(service.url)
  setActivePinia(createPinia())
  connectStore()
  enter('a')
  database = openDatabase({ getLogonUser: () => useUserStore().userInfo })
  connectDatabase(database.host)
  Object.assign(globalThis, fakeShell())
  service.requests.length = 0
  isDown = false
  document.body.innerHTML = ''
})
afterEach(() => database.close())

async function enterCentre() {
  // A single route takes any path, since the view only needs a router to be there.
  const routes = [{ path: '/:any(.*)', component: {} }]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/main/application')
  const view = mount(ApplicationView, { global: { plugins: [router] }, attachTo: document.body })
  const tiles = (part: string) => view.findAll(`.${part} .app-tile .name`).map(name => name.text())
  return { view, router, tiles }
}

async function open() {
  const centre = await enterCentre()
  const { tiles } = centre
  // Both lists are awaited, because they come from separate requests and may arrive in either
  // order.
  await vi.waitFor(() => expect(tiles('common-applications')).toHaveLength(1))
  await vi.waitFor(() => expect(tiles('all-applications')).toHaveLength(2))
  return centre
}

it('says that it could not get the applications, and shows them when it can', async () => {
  isDown = true
  const { view, tiles } = await enterCentre()
  await vi.waitFor(() => expect(view.text()).toContain('应用列表加载失败'))
  expect(view.text()).not.toContain('常用应用')
  isDown = false
  // Nothing is clicked here: the view has to ask again by itself, and gets up to 5 seconds for it.
  await vi.waitFor(() => expect(tiles('common-applications')).toHaveLength(1), 5000)
  await vi.waitFor(() => expect(view.text()).not.toContain('应用列表加载失败'), 5000)
})

it('never says that the user has no common applications when these alone could not be had', async () => {
  const { serviceVO } = answers
  // `answers` is shared by all tests, so the entry is put back further down, before the retry.
  delete answers.serviceVO
  const { view, tiles } = await enterCentre()
  const common = () => view.find('.common-applications')
  await vi.waitFor(() => expect(tiles('all-applications')).toHaveLength(2))
  await vi.waitFor(() => expect(common().text()).toContain('应用列表加载失败'))
  expect(common().text()).not.toContain('添加常用')
  answers.serviceVO = serviceVO!
  await common()
    .findAll('button')
    .find(button => button.text() === '重试')!
    .trigger('click')
  await vi.waitFor(() => expect(tiles('common-applications')).toEqual(['名commona']))
  expect(common().text()).toContain('添加常用')
})

// A failed refresh leaves the tiles as they were, which is why the same two names are expected in
// both rounds.
it('says truly whether a refresh has worked', async () => {
  const { view, tiles } = await open()
  for (const [down, message] of [
    [true, '刷新失败，请稍后重试'],
    [false, '刷新成功！'],
  ] as const) {
    isDown = down
    await view.find('.refresh').trigger('click')
    await vi.waitFor(() => expect(document.querySelector('.toast')?.textContent).toBe(message))
    expect(tiles('all-applications')).toEqual(['名AbC', '名xa'])
    // Without this the second round could find the message of the first one.
    document.body.querySelectorAll('.toast').forEach(toast => toast.remove())
  }
})

it('shows the other space after a switch, and asks for it once', async () => {
  const { tiles, view } = await open()
  // The text would hide both applications of space b. That they show up below proves that the
  // switch has emptied the search.
  await view.find('#search-application').setValue('xa')
  const before = count('/all/application')
  enter('b')
  $eventbus.$emit('onSpaceChanged')
  await flushPromises()
  // The applications of the old space have to be gone before those of the new one arrive.
  expect(tiles('common-applications')).toEqual([])
  // The language is still the same, so this event must not lead to a second request. Only after
  // the change to `en_US` below does the count go from 1 to 2.
  $eventbus.$emit('changeLanguages')
  await vi.waitFor(() => expect(tiles('common-applications')).toEqual(['名commonb']))
  await vi.waitFor(() => expect(tiles('all-applications')).toEqual(['名AbC', '名xb']))
  expect(count('/all/application') - before).toBe(1)
  useCommonStore().update_language({ alias: 'en_US' })
  $eventbus.$emit('changeLanguages')
  await vi.waitFor(() => expect(count('/all/application') - before).toBe(2))
})

// Spaces around the text and capitals do not count: ` bC ` finds `AbC`. An empty text brings both
// applications back.
it('searches the chosen category, whatever capitals one types', async () => {
  const { tiles, view } = await open()
  const search = view.find('#search-application')
  for (const [text, found] of [
    [' bC ', ['名AbC']],
    ['bc', ['名AbC']],
    ['bx', []],
    ['', ['名AbC', '名xa']],
  ] as const) {
    await search.setValue(text)
    expect([text, tiles('all-applications')]).toEqual([text, found])
  }
})

it('opens a banner’s link, and completes it', async () => {
  const openLink = vi.fn(async () => {})
  pageActions.openLink.ownedBy(async () => openLink)
  const { view } = await open()
  await vi.waitFor(() => expect(view.find('.slide').exists()).toBe(true))
  expect(view.find('.dots').exists()).toBe(false)
  await view.find('.slide').trigger('click')
  // The action is handed over by an async function, so it is called only some promises after the
  // click.
  await flushPromises()
  expect(openLink).toHaveBeenCalledWith({ url: 'http://a.example' })
})
