/*
 * Checks how a page subscribes to what reaches it from outside, and above all how it stops.
 * hearShell is driven through a fake shell whose three sources are stubbed as globals; the event
 * bus is tested for ending subscriptions one by one.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { $eventbus } from './eventbus'
import { hearShell } from './shell'
import { fakeShell } from './testing/fakeShell'

afterEach(() => vi.unstubAllGlobals())

it('hears events, messages and other windows, until its end', () => {
  const shell = fakeShell()
  const windows = new Map<string, (data: unknown) => void>()
  const dataSync = {
    receive(channel: string, run: (data: unknown) => void) {
      windows.set(channel, run)
      return () => windows.delete(channel)
    },
  }
  vi.stubGlobal('korvane', { ...shell.korvane, dataSync })
  vi.stubGlobal('renderer', shell.renderer)
  const heard = vi.fn()
  // Each name takes another route: a shell event, a message, and a channel between windows. One
  // returned function ends all three.
  const end = hearShell({
    'win-resize': heard,
    'fs-download-progress': heard,
    'dataSync.videoInfo': heard,
  })
  const tell = () => {
    shell.emit('win-resize', 'event')
    shell.message('fs-download-progress', 'message')
    windows.get('dataSync.videoInfo')?.('window')
  }
  tell()
  // Handlers get the data alone, without the event object that listeners receive first.
  expect(heard.mock.calls).toEqual([['event'], ['message'], ['window']])
  end()
  tell()
  expect(heard).toHaveBeenCalledTimes(3)
})

it('hears nothing in a page without a shell', () => {
  expect(hearShell({ 'win-focus': () => {} })).not.toThrow()
})

it('ends one subscription of the bus, and no other of the same function', () => {
  const heard = vi.fn()
  // The same function is subscribed twice, so an end that removed by function would silence both.
  const ends = [$eventbus.hear({ digestScroll: heard }), $eventbus.hear({ digestScroll: heard })]
  ends[0]!()
  $eventbus.$emit('digestScroll')
  expect(heard).toHaveBeenCalledOnce()
  ends[1]!()
  $eventbus.$emit('digestScroll')
  expect(heard).toHaveBeenCalledOnce()
})
