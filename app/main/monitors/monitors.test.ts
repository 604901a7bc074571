import { afterEach, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { watchDisplays } from '#main/monitors/displays'
import { watchPower } from '#main/monitors/power'
import { fakeShell } from '#main/testing/fakeShell'

afterEach(() => vi.useRealTimers())

it('tells once of displays that come or go together', async () => {
  vi.useFakeTimers()
  const { shell, stage } = fakeShell()
  const emit = vi.spyOn(shell.bus, 'emit')
  watchDisplays(shell)
  const bounds = { x: 0, y: 0, width: 800, height: 600 }
  const show = async (ids: number[], time = 5000) => {
    stage.setDisplays(ids.map(id => ({ id, bounds, workArea: bounds, scale: 1, primary: id === 1 })))
    await vi.advanceTimersByTimeAsync(time)
  }
  await show([1, 2], 4000)
  await show([1, 2, 3])
  await show([1, 2])
  await show([1, 2, 3])
  // gone and back within the time: what was told last still holds
  await show([1, 2], 1000)
  await show([1, 2, 3])
  expect(emit.mock.calls.map(([event, display]) => [event, (display as { id: number }).id])).toEqual([
    ['display-changed', 3],
    ['display-changed', 3],
    ['display-changed', 3],
  ])
})

it('ends a cast when the screen is locked', () => {
  const client = fakeShell()
  watchPower(client.shell)
  client.stage.power('lock')
  const cast = client.addWindow(BrowserType.CastWindow)
  client.stage.power('lock')
  client.stage.power('unlock')
  expect(cast.page.sent).toEqual([['bjcast-stopAndNotifyWindow']])
})
