/*
 * Mounts the real editor against a local recording service and checks what it shows and which
 * writes it sends. `answers` decides the replies and is refilled before each test, so a test can
 * delete or replace an entry to make a request fail or a list change. `open` waits until the cards
 * or the failure are there, `press` clicks a button by its text, and `names`, `says` and `sent`
 * read the outcome. The service runs for all the tests, while the store, the database, the storage
 * and the recorded requests begin anew each time.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { envFlags } from '#common/appConfig'
import { AppEditorScene } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { storage } from '#common/storage'
import { connectService, startRecorder } from '#http/testing/recorder'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useUserStore } from '#web/base'
import { AppCache } from '#web/shared/applications/appCache'
import ApplicationEditor from './ApplicationEditor.vue'

enableAutoUnmount(afterEach)

/**
 * With `newApp` 1 the entry counts as new for `isNew`; the default 0 does not.
 */
const app = (serviceCode: string, newApp = 0) => ({ serviceCode, serviceName: `名${serviceCode}`, newApp })

/** Last parts of a path → what the service answers; without an answer it fails. */
let answers: Record<string, unknown>
const service = await startRecorder(({ method, path }) => {
  // The first entry with the same verb whose ending fits the path wins. A GET and a POST on
  // `/tenant/serviceVO` therefore need an entry each.
  const found = Object.keys(answers).find(line => {
    const [verb, end = ''] = line.split(' ')
    return verb === method && path.endsWith(end)
  })
  const data = found && answers[found]
  // The delay leaves a short time in which the editor is still loading; the test of the caller's
  // list depends on it.
  return { body: data === undefined ? { code: 500, message: '服务繁忙' } : { code: 0, data }, delay: 5 }
})
afterAll(() => service.stop())

/** What was written, and the lists in it. */
const sent = () =>
  service.requests
    .filter(({ method }) => method === 'POST')
    .map(({ path, body }) => {
      // One POST of a, b and c reads `order/serviceCode abc`, so the order is compared too. A body
      // that is no list adds no codes, and `trim` takes away the space left behind, as in
      // `tenant/cancel`.
      const codes = Array.isArray(body)
        ? body.map((one: { serviceCode: string }) => one.serviceCode).join('')
        : ''
      return `${path.split('/').at(-2)}/${path.split('/').at(-1)} ${codes}`.trim()
    })

let database: ReturnType<typeof openDatabase>
beforeEach(() => {
  connectService(service.url)
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({
    userInfo: { member_id: '1001', tenant_id: 't1', qz_id: 'q1', token: 'T' },
  })
  database = openDatabase()
  connectDatabase(database.host)
  AppCache.clearCache()
  // The silenced question and the guide that was seen are remembered in storage, and would stay
  // hidden in the next test.
  storage.clear()
  // The recorder outlives a test, so `sent` would otherwise list earlier writes as well.
  service.requests.length = 0
  answers = {
    'GET /common/serviceVO': ['a', 'b', 'c'].map(code => app(code)),
    'GET /tenant/serviceVO': ['a', 'b'].map(code => app(code)),
    'GET /all/application': {
      content: { domain: [{ id: '1', name: 'C', code: '', type: 1, sub: [app('a')] }] },
    },
    'GET /menubar/menuitems': {
      personal: [{ serviceCode: 7, name: '导航', icon: 'https://i.example/n.png' }],
    },
    'GET /apply/banner': [],
    'POST /order/serviceCode': {},
    'POST /tenant/serviceVO': {},
    'POST /tenant/cancel': {},
    'POST /personal/menuitems': {},
  }
})
afterEach(() => {
  database.close()
  // `envFlags` is one object for all tests; the Linux case must not leave its flag behind.
  Object.assign(envFlags, { linux: false })
  document.body.innerHTML = ''
})

const press = async (text: string) => {
  // Where several buttons have the same text, the last in the document is clicked. A missing one
  // throws, which the tests use to show that there is no 保存 yet.
  const button = [...document.querySelectorAll('button')].findLast(one => one.textContent.trim() === text)
  if (!button) throw new Error(`no button ${text}`)
  button.click()
  await flushPromises()
}
const names = () => [...document.querySelectorAll('.app-manage .name')].map(name => name.textContent)
const says = () => document.body.textContent

async function open(sceneType: (typeof AppEditorScene)[keyof typeof AppEditorScene]) {
  const view = mount(ApplicationEditor, { props: { sceneType }, attachTo: document.body })
  // A failed load ends the waiting too, so a test can open an editor whose list does not come.
  await vi.waitFor(() => expect(document.querySelector('.card-dragger, .failed')).toBeTruthy())
  // A function, because the event comes only after this has returned.
  return { view, isClosed: () => !!view.emitted('close') }
}

it.each([
  [AppEditorScene.ACCOUNT_SET, 'GET /common/serviceVO', 'order/serviceCode abc'],
  [AppEditorScene.TENANT_SET, 'GET /tenant/serviceVO', 'tenant/serviceVO ab'],
  [AppEditorScene.NAV_EDIT, 'GET /menubar/menuitems', 'personal/menuitems 7'],
])('saves nothing in %s before it has the service’s list', async (scene, list, saved) => {
  const answer = answers[list]
  delete answers[list]
  const { isClosed } = await open(scene)
  expect(says()).toContain('应用列表加载失败')
  await expect(press('保存')).rejects.toThrow('no button')

  answers[list] = answer
  await press('重试')
  await vi.waitFor(() => expect(names().length).toBeGreaterThan(0))
  expect(names().every(Boolean)).toBe(true)
  // Both clicks come before the first save is answered, and still only one write may be sent.
  void press('保存')
  await press('保存')
  await vi.waitFor(() => expect(isClosed()).toBe(true))
  expect(sent()).toEqual([saved])
})

it('shows what its caller knows of the list until the service has sent it', async () => {
  const commonAppArr = [{ serviceCode: 'old', name: '旧' }]
  mount(ApplicationEditor, { props: { sceneType: AppEditorScene.NAV_EDIT, commonAppArr } })
  // Nothing is awaited before this: the old list has to be on show, inert and without a save
  // button, while the service is still to answer.
  await expect(press('保存')).rejects.toThrow('no button')
  expect([names(), !!document.querySelector('.card-dragger[inert]')]).toEqual([['旧'], true])
  await vi.waitFor(() => expect(names()).toEqual(['导航']))
  expect(document.querySelector('.card-dragger[inert]')).toBeNull()
})

it('keeps the changes when they could not be saved, and when somebody else changes the list', async () => {
  delete answers['POST /order/serviceCode']
  const { isClosed } = await open(AppEditorScene.ACCOUNT_SET)
  // Nothing is edited yet, so this refresh brings x. Once x is removed the list counts as changed,
  // and the second refresh must not bring y.
  answers['GET /common/serviceVO'] = [app('x')]
  $eventbus.$emit('refreshCommonAppData')
  await vi.waitFor(() => expect(names()).toEqual(['名x']))
  answers['GET /common/serviceVO'] = [app('y')]
  $eventbus.$emit('removeCommonAppUpdateLocalArr', 0)
  $eventbus.$emit('refreshCommonAppData')
  await press('保存')
  await vi.waitFor(() => expect(says()).toContain('保存失败，请稍后重试！'))
  // The list is still empty, as the user left it, and the editor is still open.
  expect([names(), isClosed()]).toEqual([[], false])
})

// The codes 1305 and 1061 are not shown here but have to be written. The index counts the visible
// a and b only: removing 0 leaves 1305, b, 1061, and removing 1 leaves a, 1305, 1061.
it.each([
  [undefined, 'a1305b1061'],
  [0, '1305b1061'],
  [1, 'a13051061'],
])('saves also what this computer does not show, at its place: without %s', async (removed, saved) => {
  Object.assign(envFlags, { linux: true })
  answers['GET /tenant/serviceVO'] = ['a', '1305', 'b', '1061'].map(code => app(code))
  await open(AppEditorScene.TENANT_SET)
  expect(names()).toEqual(['名a', '名b'])
  if (removed !== undefined) $eventbus.$emit('removeCommonAppUpdateLocalArr', removed)
  await press('保存')
  await vi.waitFor(() => expect(sent()).toEqual([`tenant/serviceVO ${saved}`]))
})

it('removes the application that the card shows, also after it was moved', async () => {
  const { view } = await open(AppEditorScene.ACCOUNT_SET)
  const handle = document.querySelector('#carda [data-handle]')!
  // This takes a from slot 1 to slot 2, so the list is b, a, c. A removal by the old index would
  // take b and write ac instead of bc.
  handle.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', bubbles: true }))
  await flushPromises()
  document.querySelector<HTMLElement>('#carda .remove')!.click()
  await press('保存')
  await vi.waitFor(() => expect(view.emitted('close')).toBeTruthy())
  expect(sent()).toEqual(['order/serviceCode bc'])
})

// An untouched list with nothing new is dropped unasked. A changed one asks first, and one with a
// new application asks whether to save it, where both answers lead to a write.
it.each([
  { of: 'nothing new', list: [app('a')], removes: false, question: '', requests: ['tenant/cancel'] },
  {
    of: 'a change',
    list: [app('a')],
    removes: true,
    question: '检测到当前配置已发生变更',
    requests: ['tenant/cancel'],
  },
  {
    of: 'a new one',
    list: [app('a', 1)],
    removes: false,
    question: '有新增应用',
    requests: ['tenant/serviceVO a'],
    answer: '保存',
  },
  {
    of: 'a new one that nobody wants',
    list: [app('a', 1)],
    removes: false,
    question: '有新增应用',
    requests: ['tenant/cancel'],
    answer: '不保存',
  },
])('asks before it drops the company’s list: $of', async ({ list, removes, question, requests, answer }) => {
  // Member 1001 counts as having seen the guide, so it does not open in the cases with a new
  // application.
  storage.set('IS_NEWAPP_GUIDE_MORE_ONE_1001', 'true')
  answers['GET /tenant/serviceVO'] = list
  const { isClosed } = await open(AppEditorScene.TENANT_SET)
  if (removes) $eventbus.$emit('removeCommonAppUpdateLocalArr', 0)
  await press('取消')
  if (question) {
    expect(says()).toContain(question)
    // As long as the question is open, neither a save nor a cancellation may have gone out.
    expect(sent()).toEqual([])
    await press(answer ?? '确定')
  }
  await vi.waitFor(() => expect(isClosed()).toBe(true))
  expect(sent()).toEqual(requests)
})

it('explains a recommended application once', async () => {
  answers['GET /tenant/serviceVO'] = [app('a', 1)]
  const { view } = await open(AppEditorScene.TENANT_SET)
  for (const step of ['下一步', '下一步', '我知道了']) await press(step)
  expect(document.querySelector('.guide')).toBeNull()
  // Storage is emptied between tests, not here, so the second editor finds the mark that the first
  // one set.
  view.unmount()
  await open(AppEditorScene.TENANT_SET)
  expect(document.querySelector('.guide')).toBeNull()
})
