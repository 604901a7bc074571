/*
 * Runs `useDayOfMonth` on a fake clock from one minute before midnight on 30 January, over two
 * midnights and past its unmount.
 */
import { mount } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { FakeClock } from '#common/testing/fakeClock'
import { useDayOfMonth } from './dayOfMonth'

it('changes the day at midnight, and at once after a sleep', () => {
  const redraw = vi.fn()
  const stopHearing = $eventbus.hear({ onUpdateFormateTime: redraw })
  const clock = new FakeClock(new Date(2025, 0, 30, 23, 59).getTime())
  let today!: ReturnType<typeof useDayOfMonth>
  const view = mount({ setup: () => ((today = useDayOfMonth(clock)), () => null) })
  const days = [today.day.value]
  for (const minutes of [1, 24 * 60]) {
    clock.advance(minutes * 60_000)
    days.push(today.day.value)
  }
  // One minute leads to 31, a further day to 1 February. The first reading is no change, hence two
  // redraws.
  expect([days, redraw.mock.calls.length]).toEqual([[30, 31, 1], 2])
  stopHearing()
  view.unmount()
  clock.advance(86_400_000)
  // The unmount cancelled the timer, so another day passes unnoticed.
  expect(today.day.value).toBe(1)
})
