/*
 * Checks that the floating box returns to the place the user dragged it to, with a faked shell
 * that records each requested place.
 */
import { expect, it, vi } from 'vitest'
import type { Bounds } from '#constant/records'
import { fakeShell } from '#common/testing/fakeShell'
import { useFloatBox } from './useFloatBox'

it('comes back where the user left it, however late the window tells of its places', async () => {
  const places: Partial<Bounds>[] = []
  const box = useFloatBox()
  const { korvane } = fakeShell({
    'win-setMinimumSize': () => {},
    'win-setAlwaysOnTop': () => {},
    async 'win-setBounds'({ options }) {
      places.push(options)
      // The window also reports places the program gave it, and these must not pass for the user's
      // own move.
      box.onMoved(options as Bounds)
    },
  })
  vi.stubGlobal('korvane', korvane)
  await box.setFloatIcon()
  box.onMoved({ x: 700, y: 300, width: 86, height: 68 })
  await box.handleCloseFloatIcon()
  await box.setFloatIcon()
  expect(places.at(-1)).toMatchObject({ x: 700, y: 300 })
  vi.unstubAllGlobals()
})
