import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { fakeShell } from '#main/testing/fakeShell'

let client: ReturnType<typeof fakeShell>
beforeEach(() => {
  vi.useFakeTimers()
  client = fakeShell()
})
afterEach(() => vi.useRealTimers())

const icons = async (time: number) => {
  const seen = new Set([client.stage.trays[0]!.icon])
  let changes = 0
  client.stage.trays[0]!.setIcon = icon => {
    changes++
    seen.add(icon)
  }
  await vi.advanceTimersByTimeAsync(time)
  return [seen.size, changes]
}

it('blinks at one pace however often it is asked, and rests as it was', async () => {
  const { trayIcon } = client.shell
  await Promise.all([trayIcon.create(), trayIcon.create()])
  expect(client.stage.trays).toHaveLength(1)
  trayIcon.flashFrame(-500)
  trayIcon.flashFrame(100)
  expect(await icons(2000)).toEqual([2, 4])
  trayIcon.stopFlashFrame()
  expect(await icons(2000)).toEqual([1, 0])
  trayIcon.flashFrame(undefined)
  expect(await icons(1600)).toEqual([2, 2])
})

it('appears when the panel does, and blinks if something waits by then', async () => {
  const { tray } = client.shell.runtime.desktop
  const create = vi.spyOn(tray, 'create').mockRejectedValueOnce(new Error('no panel'))
  const { trayIcon } = client.shell
  await trayIcon.create()
  trayIcon.flashFrame(undefined)
  expect(client.stage.trays).toEqual([])
  await vi.advanceTimersByTimeAsync(10_000)
  await vi.waitFor(() => expect(client.stage.trays).toHaveLength(1))
  expect(create).toHaveBeenCalledTimes(2)
  expect(await icons(800)).toEqual([2, 1])
})

it('opens the main window or ends the client from its menu', async () => {
  const main = client.addWindow(BrowserType.MessagerWindow)
  Object.assign(main.native, { visible: false, state: 'minimized' })
  const quit = vi.fn<() => void>()
  Object.assign(client.shell, { quit })
  Object.assign(client.shell.windowManager, { repair: async () => {} })
  await client.shell.trayIcon.create()
  const [tray] = client.stage.trays
  expect(tray!.menu.map(({ label }) => label)).toEqual(['打开', '退出'])
  tray!.emit('menu', 'open')
  await vi.waitFor(() => expect(main.native).toMatchObject({ visible: true, state: 'normal', focused: true }))
  tray!.emit('menu', 'quit')
  expect(quit).toHaveBeenCalledOnce()
})
