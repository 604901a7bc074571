/*
 * Checks two of the surfaces that `createSurface` can choose, against a pretended browser that
 * carries out each command at once. `open` wires one up and returns two records: `asked`, the
 * bounds and states sent to the browser, and `told`, the events that came out. The tests drive the
 * surface or its `watch` and compare both.
 */
import { expect, it, vi } from 'vitest'
import type { Channel } from '#runtime/browser/connection'
import { Emitter } from '#runtime/emitter'
import { BrowserWindow, createSurface } from '#runtime/windows/surface'
import type { QuietWindow, Screens } from '#runtime/types'
import type { WindowWatch } from '#runtime/windows/windowWatch'

/** A browser with one window, which does at once what is asked of it. */
function open(native?: QuietWindow, hasWatch = true) {
  // Only changes are recorded; questions about the bounds are answered from `now` and leave no
  // trace here.
  const asked: unknown[] = []
  let now: Record<string, unknown> = { left: 0, top: 0, width: 100, height: 100, windowState: 'normal' }
  const send = async (command: string, { bounds }: { bounds?: object }) => {
    if (command === 'Browser.getWindowBounds') return { bounds: now }
    asked.push(bounds)
    now = { ...now, ...bounds }
    return {}
  }
  const watch: WindowWatch = Object.assign(
    new Emitter<{ focused: [windowId: number]; placed: [windowId: number] }>(),
    { focus: async () => true },
  )
  const browser = new BrowserWindow({ send } as unknown as Channel, 7)
  const display = { workArea: full, bounds: full }
  const screens = { all: () => [display] } as unknown as Screens
  // With a watch this is the surface that asks the browser, hidden at first if there is a
  // `native`; without either it is the one in memory.
  const surface = createSurface(browser, native, screens, hasWatch ? watch : undefined)
  const told = vi.fn<(...event: unknown[]) => void>()
  for (const event of ['focus', 'blur', 'state', 'bounds'] as const) {
    surface.on(event, (...values: unknown[]) => told(event, ...values))
  }
  return { surface, watch, asked, told }
}
const full = { x: 0, y: 0, width: 1600, height: 900 }
const bounds = { x: 10, y: 20, width: 300, height: 200 }
/**
 * What the browser must be sent for `bounds`, with its edge of 4 on every side: 10 - 4 = 6, 20 - 4
 * = 16, 300 + 8 = 308, 200 + 8 = 208.
 */
const outer = { left: 6, top: 16, width: 308, height: 208 }

it('keeps what is asked of a hidden window until it is shown', async () => {
  const native = { show: vi.fn(async () => {}), hide: vi.fn(async () => {}), change: vi.fn() }
  const { surface, watch, asked, told } = open(native)
  await surface.place(bounds)
  watch.emit('focused', 7)
  // Lets the look that the event set off run to its end, as silence proves nothing before that.
  await new Promise(setImmediate)
  expect([asked, told.mock.calls]).toEqual([[], []])
  await surface.show(true)
  // `show` does not wait for the place kept from before, which its look sends off on the side.
  await vi.waitFor(() => expect(asked).toEqual([outer]))
  expect(native.show).toHaveBeenCalledOnce()
  expect(told).toHaveBeenCalledWith('focus')
  await surface.hide()
  expect(native.hide).toHaveBeenCalledOnce()
  expect(told).toHaveBeenLastCalledWith('blur')
  await surface.setState('maximized')
  // Still the one placing: while hidden, the state is only remembered, and the next `show` sends
  // it.
  expect(asked).toHaveLength(1)
  await surface.show(false)
  expect(asked.at(-1)).toEqual({ windowState: 'maximized' })
})

it('minimises a window that nobody may hide, and hears of others by their number', async () => {
  const { surface, watch, asked, told } = open()
  await surface.place(bounds)
  expect(told).toHaveBeenLastCalledWith('bounds', bounds)
  watch.emit('focused', 7)
  await vi.waitFor(() => expect(told).toHaveBeenLastCalledWith('focus'))
  watch.emit('focused', 8)
  await vi.waitFor(() => expect(told).toHaveBeenLastCalledWith('blur'))
  await surface.hide()
  expect(asked.at(-1)).toEqual({ windowState: 'minimized' })
  // Hidden is no state that anybody else is told.
  watch.emit('placed', 7)
  // The look finds the window minimised but stops at the hidden mark, before it compares states.
  await new Promise(setImmediate)
  expect(told.mock.calls.filter(([event]) => event === 'state')).toEqual([])
})

it('lets the last wish hold when several come at once', async () => {
  const { surface, asked, told } = open(undefined, false)
  await surface.place(bounds)
  await surface.setState('minimized')
  // The first `focus` finds the window minimised and asks for 'normal'. `setState` then notes
  // 'maximized' before it waits for anything, so the second `focus` restores nothing, and the
  // browser gets both states in that order.
  await Promise.all([surface.focus(), surface.setState('maximized'), surface.focus()])
  expect(asked.at(-1)).toEqual({ windowState: 'maximized' })
  expect(told.mock.calls.findLast(([event]) => event === 'state')).toEqual(['state', 'maximized'])
  expect(told.mock.calls.findLast(([event]) => event === 'bounds')).toEqual(['bounds', full])
})
