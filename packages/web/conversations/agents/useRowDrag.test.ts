/*
 * Drags one row of a long list with pointer events on the window and checks the order while it is
 * held and when it is dropped.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { useRowDrag } from './useRowDrag'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const point = (type: string, clientY: number) =>
  dispatchEvent(new PointerEvent(type, { buttons: 1, clientY }))

it('takes a row past those that are in sight, and drops it where it stands', () => {
  const rows = Array.from({ length: 2000 }, (_, at) => `r${at}`)
  const list = Object.assign(document.createElement('div'), { scrollTop: 0 })
  vi.spyOn(list, 'getBoundingClientRect').mockReturnValue({ top: 100, bottom: 300, height: 200 } as DOMRect)
  const drop = vi.fn<(order: readonly string[]) => void>()
  const drag = effectScope().run(() =>
    useRowDrag({ list: () => list, rows: () => rows, rowHeight: 50, drop }),
  )!
  drag.begin('r1', new PointerEvent('pointerdown', { clientY: 175 }))
  point('pointermove', 230)
  // The pointer went down by 55: one row of 50, so r1 passes r2, and a shift of 5 is left.
  expect([drag.held.value!.slice(0, 4), drag.shift.value]).toEqual([['r0', 'r2', 'r1', 'r3'], 5])

  // far below the list, which goes on under it
  point('pointermove', 900)
  vi.advanceTimersByTime(10 * 250)
  point('pointerup', 900)
  // After scrolling by 500, the 200 high view shows the places 10 to 13, and r1 lands in the last.
  expect([list.scrollTop, drop.mock.calls[0]![0].indexOf('r1'), drag.held.value]).toEqual([
    500,
    13,
    undefined,
  ])
})
