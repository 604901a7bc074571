import { flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent } from 'vue'
import { useWindowButtons } from './windowButtons'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/** A window that answers and remembers what it was told. */
function openWindow({ isMac = false, fullScreen = false } = {}) {
  let isFull = fullScreen
  const sent: unknown[][] = []
  const listeners = new Map<string, () => void>()
  const listen = (name: string, listener: () => void) => void listeners.set(name, listener)
  const drop = (name: string) => void listeners.delete(name)
  Object.assign(globalThis, {
    korvane: {
      invoke: async (name: string) => {
        if (name === 'update-screen-cache') sent.push([name])
        return name === 'win-isFullScreen' && isFull
      },
      messaging: { on: listen, removeListener: drop },
    },
    renderer: {
      cmdAsync: (...command: unknown[]) => void sent.push(command),
      subscribeEvent: listen,
      unSubscribeEvent: drop,
    },
  })
  let buttons!: ReturnType<typeof useWindowButtons>
  const Bar = defineComponent(() => ((buttons = useWindowButtons(isMac)), () => null))
  const bar = mount(Bar)
  function enterFullScreen() {
    isFull = true
    listeners.get('win-resize')!()
  }
  return { buttons, sent, listeners, bar, enterFullScreen }
}

it('sends one command for two quick clicks, and two for slow ones', async () => {
  const { buttons, sent } = openWindow()
  buttons.closeWindow()
  buttons.closeWindow()
  expect(sent).toEqual([])
  await vi.advanceTimersByTimeAsync(200)
  expect(sent).toEqual([['win-close']])
  buttons.closeWindow()
  await vi.advanceTimersByTimeAsync(200)
  expect(sent).toHaveLength(2)
})

it('maximises, and then restores', async () => {
  const { buttons, sent, listeners, bar } = openWindow()
  await buttons.winMax()
  listeners.get('win-maximize')!()
  await buttons.winMax()
  listeners.get('win-restore')!()
  expect(buttons.isMax.value).toBe(false)
  expect(sent).toEqual([['win-maximize'], ['win-unmaximize']])
  bar.unmount()
  expect(listeners.size).toBe(0)
})

it.each([true, false])(
  'leaves full screen in place of maximising, open from the beginning: %s',
  async fullScreen => {
    const { buttons, sent, enterFullScreen } = openWindow({ fullScreen })
    await flushPromises()
    if (!fullScreen) enterFullScreen()
    await flushPromises()
    await buttons.winMax()
    expect(sent).toEqual([['win-setFullScreen', { flag: false }]])
  },
)

it('on macOS commands at once, and renews the screen cache when full screen begins', () => {
  const { buttons, sent } = openWindow({ isMac: true })
  buttons.miniWindow()
  buttons.macFullScreen()
  buttons.macFullScreen()
  expect(sent).toEqual([
    ['win-minimize'],
    ['win-setFullScreen', { flag: true }],
    ['update-screen-cache'],
    ['win-setFullScreen', { flag: false }],
  ])
})
