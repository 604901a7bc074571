import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type ShallowRef, shallowRef } from 'vue'
import type { GuestEvents, GuestView } from '#constant/pageRuntime'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { setPendingSearchContext } from '#common/pendingSearch'
import { fakeShell } from '#common/testing/fakeShell'
import { IMMessage } from '#im/cache/messages/message'
import { createTestCache } from '#im/cache/testing/testCache'
import { confirm, escapeTopmost } from '#web/base'
import LightApp from './LightApp.vue'

enableAutoUnmount(afterEach)

const boot = vi.hoisted(() => ({ bootLightApp: vi.fn(), checkLightAppUpdate: vi.fn() }))
vi.mock('./resources', async original => ({ ...(await original()), ...boot }))
const router = vi.hoisted(() => ({ currentRoute: {} as ShallowRef<object> }))
vi.mock('vue-router', () => ({ useRouter: () => router }))

const app = 'http://0af3.localhost:9/index.html'
let listeners: Partial<Record<keyof GuestEvents, (...values: never[]) => void>>
let loaded: string[]
let scripts: string[]
let guest: { url: string; focus: () => void }
let shell: ReturnType<typeof fakeShell>
let isFocused: boolean

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  localStorage.clear()
  deploymentSettings.trustedOrigins = ['https://apps.example']
  listeners = {}
  loaded = []
  scripts = []
  const view = {
    element: document.createElement('div'),
    id: Promise.resolve(1),
    url: app,
    on: (event: keyof GuestEvents, listener: () => void) => void (listeners[event] = listener),
    load: (url: string) => void loaded.push(url),
    evaluate: async (script: string) => void scripts.push(script),
    send: (_channel: string, message: object) => void scripts.push(JSON.stringify(message)),
    focus() {},
  }
  guest = view
  router.currentRoute = shallowRef({})
  isFocused = true
  shell = fakeShell({
    'sync-cookies-to-partition': async () => {},
    'listen-window-open': () => {},
    'win-isFocused': () => isFocused,
  })
  const { korvane, renderer } = shell
  Object.assign(korvane, {
    createGuest: () => view as unknown as GuestView,
    context: { getContextData: async () => ({ token: 'secret' }) },
  })
  Object.assign(globalThis, { korvane, renderer })
  boot.bootLightApp.mockResolvedValue({ url: 'file:///old', type: 'local' })
  boot.checkLightAppUpdate.mockResolvedValue(false)
})
afterEach(() => vi.useRealTimers())

async function open(props: object) {
  const panel = mount(LightApp, { props: { sourceId: 'secretary', ...props }, attachTo: document.body })
  await vi.advanceTimersByTimeAsync(600)
  return panel
}
const emit = async (event: keyof GuestEvents, ...values: unknown[]) => {
  listeners[event]?.(...(values as never[]))
  await flushPromises()
}
/** What the page was given at its start. */
const started = () => {
  const script = scripts.findLast(text => text.includes('apiready'))!
  return JSON.parse(script.slice(script.indexOf('{'), script.lastIndexOf(';')))
}
async function ask(event: string, data?: unknown) {
  await emit('message', 'call-host-module', { module: 'cmd', messageId: 'm', event, data })
  await vi.dynamicImportSettled()
  await flushPromises()
  const answer = scripts.findLast(text => text.includes('HOST_CALLBACK'))!
  const { value, isError } = JSON.parse(answer.slice(answer.indexOf('{'), answer.lastIndexOf('}') + 1))
  return isError ? { error: isError } : value
}

it('shows the stored app when the service takes its time, and a newer one that is there at once', async () => {
  boot.checkLightAppUpdate.mockReturnValue(new Promise(() => {}))
  await open({})
  boot.checkLightAppUpdate.mockResolvedValue({ url: 'file:///new', type: 'update' })
  await open({})
  expect(loaded).toEqual(['file:///old', 'file:///new'])
})

it('lets its user type there at once, unless he writes elsewhere', async () => {
  const composer = document.createElement('textarea')
  document.body.append(composer)
  const focused = vi.spyOn(guest, 'focus')
  for (const isWriting of [false, true]) {
    composer.focus()
    const panel = await open({})
    if (isWriting) composer.dispatchEvent(new Event('input', { bubbles: true }))
    await emit('domReady')
    panel.unmount()
  }
  expect(focused).toHaveBeenCalledOnce()
  composer.remove()

  await open({})
  await emit('domReady')
  const otherPage = document.body.appendChild(document.createElement('controlledframe'))
  otherPage.focus()
  await emit('domReady')
  expect(focused).toHaveBeenCalledTimes(2)
  otherPage.remove()

  confirm({ message: '?' })
  await vi.waitFor(() => expect(document.querySelector('.confirm-wrapper')).not.toBeNull())
  await open({})
  await emit('domReady')
  expect(focused).toHaveBeenCalledTimes(2)
  escapeTopmost()
})

it('hears the answers of an assistant that only its own record names', async () => {
  const panel = await open({ param: { scene: 'DocumentAnswer', staffId: '7' } })
  const from = { room: 'ipa_7', roster: 'ipa_7' }
  createTestCache()
  $eventbus.$emit('onSecretaryMessages', { event: 'onSecretaryMessage', data: { id: 'a', from, data: {} } })
  await vi.dynamicImportSettled()
  await vi.waitFor(() => expect(scripts.join()).toContain('onSecretaryMessageReceived'))
  panel.unmount()
})

it('leaves unread what comes while nobody looks at the app, until somebody does', async () => {
  const panel = await open({ id: 'ipa_7' })
  const { askedFor, cache, callsOf } = createTestCache()
  const from = { room: 'ipa_7', roster: 'ipa_7' }
  const come = async (sessionVersion: number) => {
    const message = { id: `m${sessionVersion}`, type: 'pubaccount', from, sessionVersion, data: {} } as const
    cache.getDigestManager().updateCache({ ...message, id: 'ipa_7', message: new IMMessage(message) })
    $eventbus.$emit('onSecretaryMessages', { event: 'onSecretaryMessage', data: message })
    await vi.dynamicImportSettled()
    await flushPromises()
  }
  const read = () => askedFor('sendReadedReceiptsPacket').map(({ sessionVersion }) => sessionVersion)

  isFocused = false
  await come(1)
  expect(read()).toEqual([])
  isFocused = true
  shell.message('win-focus')
  await flushPromises()
  expect(read()).toEqual([1])

  const page = panel.element.parentElement!
  page.style.visibility = 'hidden'
  await come(2)
  expect(read()).toEqual([1])
  page.style.visibility = ''
  router.currentRoute.value = {}
  await flushPromises()
  expect(read()).toEqual([1, 2])
  // the next start begins with what is stored
  expect(callsOf('digest.updateReadVersion')).toEqual(
    [1, 2].map(readedVersion => ({ room: 'ipa_7', readedVersion })),
  )
})

it('takes a question for an agent that is open on two pages once', async () => {
  const panels = [await open({ id: 'ipa_7' }), await open({ id: 'ipa_7' })]
  panels[0]!.element.parentElement!.style.visibility = 'hidden'
  scripts.length = 0
  $eventbus.$emit('onSendMessageToAgent', { type: 'AISearchContextChange', data: { message: '怎么报销' } })
  await flushPromises()
  expect(scripts.filter(text => text.includes('怎么报销'))).toHaveLength(1)
  panels.forEach(panel => panel.unmount())
})

it('says why an app does not start, and tries again, at once when asked to', async () => {
  for (const isAsked of [true, false]) {
    loaded = []
    boot.bootLightApp.mockRejectedValue(new Error('下载失败'))
    const panel = await open({})
    boot.bootLightApp.mockResolvedValue({ url: 'file:///old', type: 'local' })
    await panel.get('.details').trigger('click')
    expect([panel.get('.message').text(), panel.emitted('close')]).toEqual(['下载失败', undefined])
    if (isAsked) await panel.get('.link').trigger('click')
    await vi.advanceTimersByTimeAsync(isAsked ? 400 : 2000)
    expect([panel.find('.error').exists(), loaded]).toEqual([false, ['file:///old']])
    panel.unmount()
  }
})

it('hands the user’s tokens and storage to pages of the service, and to no others', async () => {
  setPendingSearchContext({ type: 'text', message: '报销', staffId: '8001' })
  await open({ param: { scene: 'secretary', staffId: '8001' } })
  guest.url = 'https://evil.test/?a=apps.example'
  await emit('domReady')
  expect(started()).toEqual({
    sourceId: 'secretary',
    param: { scene: 'secretary', staffId: '8001' },
    _bootInfo: expect.anything(),
  })
  for (const event of ['get-storage', 'cmd', 'send-message']) {
    expect(await ask(event, { key: 'k' })).toEqual({ error: expect.stringContaining(event) })
  }

  guest.url = app
  await emit('domReady')
  expect(started()).toMatchObject({
    param: { scene: 'SEARCH', AISearchContext: { message: '报销' } },
    _ctx: { token: 'secret' },
  })
  await emit('domReady')
  expect(started().param).toEqual({ scene: 'secretary', staffId: '8001' })
  expect(await ask('get-storage', { key: 'k' })).toBe('')
  await ask('set-storage', { key: 'k', value: 'v' })
  expect(await ask('get-storage', { key: 'k' })).toBe('v')
})

it.each([
  ['nothing', undefined, 'Unknown event:nothing'],
  ['card', { data: { id: 'g', type: 'groupchat' } }, 'Invalid parameters'],
  ['send-message', { app: 'other' }, expect.stringMatching(/^Load other failed: ./)],
  [
    'send-message',
    { app: 'secretary-app', eventType: 'constructor' },
    'No such function: constructor in App:secretary-app',
  ],
])('answers the command %s %j with a reason', async (event, data, error) => {
  await open({})
  expect(await ask(event, data)).toEqual({ error })
})

it('asks the agent once for each opening, however often its page loads', async () => {
  const panel = await open({ param: {}, question: '请假' })
  const asked = () => scripts.filter(text => text.startsWith('vpa.sendMessage'))
  await emit('loaded')
  await emit('loaded')
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked()).toEqual(['vpa.sendMessage({"msg":"请假"})'])
  await panel.setProps({ param: {} })
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked()).toHaveLength(2)
})

it('leaves it to the user to send what others would have him ask', async () => {
  await open({ param: { msg: '同意全部' } })
  await emit('loaded')
  await vi.advanceTimersByTimeAsync(1000)
  expect(scripts.some(text => text.startsWith('vpa.sendMessage'))).toBe(false)
  const field = document.body.appendChild(document.createElement('textarea'))
  const write = vi.fn()
  Object.assign(document, { execCommand: write })
  field.checkVisibility = () => true
  new Function(scripts.findLast(text => text.includes('同意全部'))!)()
  expect([write.mock.calls, document.activeElement]).toEqual([[['insertText', false, '同意全部']], field])
  field.remove()
})

it.each([
  ['previewer', 1],
  ['secretary', 0],
])('in the scene "%s" a click beside the panel closes it %i times', async (scene, times) => {
  const panel = await open({ param: { scene } })
  const beside = document.body.appendChild(document.createElement('p'))
  document.body.click()
  await panel.trigger('click')
  expect(panel.emitted('close')).toBeUndefined()
  beside.click()
  expect(panel.emitted('close') ?? []).toHaveLength(times)
})
