import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { computeTargetBounds } from '#main/notifications/geometry'
import { registerNotifications } from '#main/notifications/channels'
import { fakeShell } from '#main/testing/fakeShell'

let client: ReturnType<typeof fakeShell>
let asking: ReturnType<typeof client.addWindow>

const screen = { x: 0, y: 0, width: 1920, height: 1080 }
const workArea = { ...screen, height: 1040 }

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  client = fakeShell()
  client.stage.setDisplays([{ id: 1, bounds: screen, workArea, scale: 1, primary: true }])
  Object.assign(client.shell.windowManager, { extend() {} })
  asking = client.addWindow(BrowserType.MessagerWindow)
  registerNotifications(client.shell)
})
afterEach(() => vi.useRealTimers())

const growl = (title: string, more: object = {}) =>
  client.ipc.invoke(asking.page, 'notification.custom.show', {
    title,
    message: 'm',
    callbackId: title,
    ...more,
  }) as Promise<{ mode: string }>
const popUp = () => client.windows.find(window => window.browserType & BrowserType.NotificationWindow)!
const cards = () =>
  popUp()
    .page.sent.filter(([channel]) => channel === 'notification.custom.render')
    .map(([, card]) => card as { id: string; title: string })
const settle = () => vi.advanceTimersByTimeAsync(0)
const ready = async (height = 64) => {
  await settle()
  await client.ipc.send(popUp().page, 'notification.custom.ready', { id: cards().at(-1)!.id, height })
  await settle()
}
/** Once the user has seen what is there. */
async function press(how: 'click' | 'close', id = cards().at(-1)!.id) {
  await vi.advanceTimersByTimeAsync(400)
  return client.ipc.invoke(popUp().page, `notification.custom.${how}`, { id })
}
const told = () =>
  asking.page.sent.map(([channel, of]) => [channel, (of as { callbackId: string }).callbackId])
const [callback, release] = ['notification.custom.callback', 'notification.custom.release']

it('shows one notice after the other, each for its own time from when it stands there', async () => {
  const modes = [growl('a', { timeout: 500 }), growl('b', { timeout: 'abc' }), growl('c')]
  expect((await Promise.all(modes)).map(({ mode }) => mode)).toEqual(['show', 'queue', 'queue'])
  await vi.advanceTimersByTimeAsync(1500)
  await ready()
  expect(popUp().native).toMatchObject({ visible: true, bounds: { x: 1560, y: 946, width: 344, height: 78 } })
  await vi.advanceTimersByTimeAsync(1999)
  expect(cards()).toHaveLength(1)
  await vi.advanceTimersByTimeAsync(1)
  expect(popUp().native.visible).toBe(false)
  await ready(300)
  expect(popUp().native.bounds).toMatchObject({ y: 914, height: 110 })
  await vi.advanceTimersByTimeAsync(4599)
  expect(cards().map(({ title }) => title)).toEqual(['a', 'b'])
  await press('click')
  await ready()
  expect(cards().at(-1)!.title).toBe('c')
  expect(told()).toEqual([
    [release, 'a'],
    [callback, 'b'],
    [release, 'b'],
  ])
})

it('makes its window before the first notice, once nobody writes', async () => {
  await vi.advanceTimersByTimeAsync(10_000)
  expect(popUp()).toBeUndefined()
  client.stage.idleSeconds = 5
  await vi.advanceTimersByTimeAsync(10_000)
  expect(popUp().page.sent).toEqual([])
})

it('takes a click for the notice that it was meant for, and for none that has only just come', async () => {
  await growl('a', { tag: 'x' })
  await growl('b')
  await ready()
  const { id } = cards()[0]!
  const hurry = (card = {}) => client.ipc.invoke(popUp().page, 'notification.custom.click', card)
  expect(await hurry({ id })).toBe(false)
  expect(await press('click')).toBe(true)
  expect(await hurry()).toBe(false)
  await ready()
  expect(await press('click', id)).toBe(false)
  await growl('b2', { tag: 'y' })
  expect(await press('close')).toBe(true)
  expect(told().filter(([channel]) => channel === callback)).toEqual([[callback, 'a']])
})

it('takes a click on busy chats for the notice that lay there when the hand set out', async () => {
  const tellOf = (title: string, id: string) => growl(title, { tag: 'newMessage', data: { id } })
  const click = () => client.ipc.invoke(popUp().page, 'notification.custom.click', { id: cards().at(-1)!.id })
  for (const title of ['1', '2', '3']) {
    await tellOf(title, 'busy')
    await ready()
    await vi.advanceTimersByTimeAsync(200)
  }
  await tellOf('4', 'busy')
  expect(await click()).toBe(true)
  // In turns, neither stays for long enough to be seen and clicked.
  for (const title of ['5', '6', '7', '8']) {
    await tellOf(title, Number(title) % 2 ? 'busy' : 'other')
    await ready()
    await vi.advanceTimersByTimeAsync(250)
  }
  await tellOf('9', 'busy')
  await settle()
  expect(await click()).toBe(true)
  expect(told()).toEqual([
    [release, '1'],
    [release, '2'],
    [release, '3'],
    [callback, '4'],
    [release, '4'],
    [release, '5'],
    [release, '6'],
    [callback, '7'],
    [release, '7'],
    [release, '8'],
    [release, '9'],
  ])
})

it('puts a notice in the place of the one with its tag, shown or waiting', async () => {
  await growl('a', { tag: 'x' })
  await ready()
  await growl('b', { tag: 'y' })
  await growl('c')
  expect(await growl('b2', { tag: 'y' })).toMatchObject({ mode: 'replace' })
  expect(await growl('a2', { tag: 'x' })).toMatchObject({ mode: 'replace' })
  for (let count = 0; count < 3; count++) {
    await ready()
    await press('close')
  }
  expect(cards().map(({ title }) => title)).toEqual(['a', 'a2', 'b2', 'c'])
  expect(told().map(([, id]) => id)).toEqual(['b', 'a', 'a2', 'b2', 'c'])
})

it('gives a notice that comes while the window is being made to its page once that is there', async () => {
  let load = () => {}
  const loaded = new Promise<void>(done => (load = done))
  const { create } = client.shell.windowManager
  const createSlowly: typeof create = async (...args) => {
    const window = await create(...args)
    await loaded
    return window
  }
  Object.assign(client.shell.windowManager, { create: createSlowly })
  await growl('a', { tag: 'x' })
  await settle()
  await growl('b', { tag: 'x' })
  await vi.advanceTimersByTimeAsync(5000)
  expect([cards(), client.stage.notices]).toEqual([[], []])
  load()
  await ready()
  expect(cards().map(({ title }) => title)).toEqual(['b'])
})

it('leaves a notice that never shows to the desktop, and goes on with the next', async () => {
  await growl('lost')
  await growl('next')
  await vi.advanceTimersByTimeAsync(3000)
  expect(client.stage.notices.map(({ content }) => content.title)).toEqual(['lost'])
  await ready()
  expect(popUp().native.visible).toBe(true)
  client.stage.notices[0]!.click()
  expect(told()).toEqual([
    [callback, 'lost'],
    [release, 'lost'],
  ])

  Object.assign(client.shell.windowManager, { create: () => Promise.reject(new Error('no window')) })
  popUp().close()
  await growl('b')
  await vi.advanceTimersByTimeAsync(5000)
  expect(client.stage.notices.map(({ content }) => content.title)).toEqual(['lost', 'b'])
})

it('tries once more when the desktop shows no notices either', async () => {
  await growl('late')
  await growl('next')
  await vi.advanceTimersByTimeAsync(3000)
  client.stage.notices[0]!.emit('failed', new Error('no service'))
  await ready()
  await vi.advanceTimersByTimeAsync(5000)
  await ready()
  expect(cards().map(({ title }) => title)).toEqual(['late', 'next', 'late'])
})

it('forgets what waited for somebody who has signed out', async () => {
  Object.assign(client.shell.ctx, { userInfo: { member_id: '1' } })
  await growl('a')
  await growl('b')
  await ready()
  Object.assign(client.shell.ctx, { userInfo: null })
  await vi.advanceTimersByTimeAsync(5000)
  expect([cards().length, popUp().native.visible]).toEqual([1, false])
})

it('calls nobody who is back at the window', async () => {
  await growl('a')
  await growl('b')
  await ready()
  asking.native.focused = true
  await growl('asked for here')
  await press('close')
  await ready()
  expect(cards().map(({ title }) => title)).toEqual(['a', 'asked for here'])
  expect(told()).toEqual([
    [release, 'a'],
    [release, 'b'],
  ])
})

it.each([
  ['too short', 109, 0, false],
  ['too steep', 120, 90, false],
  ['far enough', 110, 73, true],
])(
  'follows a drag to the right, and ends with one that is %s: %i, %i',
  async (_, offsetX, offsetY, isGone) => {
    await growl('a')
    await ready()
    const { x, y } = { ...popUp().native.bounds }
    const move = (offset: number) =>
      client.ipc.send(popUp().page, 'notification.custom.dragMove', { offsetX: offset, offsetY })
    await move(60)
    expect(popUp().native.bounds).toMatchObject({ x: x + 60, y })
    await move(-30)
    expect(popUp().native.bounds).toMatchObject({ x, y })
    const end = client.ipc.invoke(popUp().page, 'notification.custom.dragEnd', { offsetX, offsetY })
    expect(await end).toBe(isGone)
    expect(popUp().native.visible).toBe(!isGone)
  },
)

it('stands in the corner of the display that is left', async () => {
  await growl('a')
  await ready()
  const bounds = { x: 0, y: 0, width: 1280, height: 800 }
  client.stage.setDisplays([{ id: 2, bounds, workArea: { ...bounds, height: 760 }, scale: 1, primary: true }])
  expect(popUp().native.bounds).toMatchObject({ x: 1280 - 360, y: 760 - 94 })
})

it('keeps clear of a panel that the desktop does not tell of', () => {
  const place = computeTargetBounds({ workArea: screen, bounds: screen, height: 78 })
  expect(place).toMatchObject({ workAreaCorrupted: true, y: 1080 - 48 - 16 - 78 })
})
