/*
 * Plays shortcuts through a fake shell: pages ask over its ipc, the stage presses the keys, and
 * the state of the fakes shows what came of it. The first test covers the actions that pages may
 * call, the second the diagnostic keys, which are registered directly.
 */
import { expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { shortcutActions } from '#main/actions/shortcuts'
import { registerDiagnosticKeys } from '#main/shortcuts/diagnosticKeys'
import { fakeShell } from '#main/testing/fakeShell'

it('brings the window forward and away with one key, and begins a capture with another', async () => {
  const client = fakeShell()
  const main = client.addWindow(BrowserType.MessagerWindow)
  const captures: unknown[] = []
  client.shell.router.registerActions({
    ...shortcutActions(client.shell),
    'cut-screen': (window, data: object) => captures.push([window === main, data]),
    'prepare-screen-cache': () => captures.push('prepared'),
  })
  const ask = (action: string, data: object) => client.ipc.invoke(main.page, action, data)
  const accelerator = 'Ctrl+Alt+Z'

  // A purpose that nobody knows is accepted as well. The next request takes over the same keys, as
  // the presses below show, while an accelerator that is no string gets no answer.
  expect(await ask('gs-register', { accelerator, key: 'unknown' })).toBe(true)
  expect(await ask('gs-register', { accelerator, key: 'showWin' })).toBe(true)
  expect(await ask('gs-register', { accelerator: 5, key: 'showWin' })).toBeUndefined()
  // The same key does either of two things: a focused window is minimized, and the second press
  // brings it back with the focus.
  main.native.focused = true
  client.stage.press(accelerator)
  await vi.waitFor(() => expect(main.native.state).toBe('minimized'))
  client.stage.press(accelerator)
  await vi.waitFor(() => expect(main.native).toMatchObject({ state: 'normal', focused: true }))

  await ask('gs-register', { accelerator: 'Ctrl+Alt+A', key: 'screenCapture' })
  client.stage.press('Ctrl+Alt+A')
  // The order in the list matters: the cache is prepared before the capture begins.
  await vi.waitFor(() => expect(captures).toEqual(['prepared', [true, { from: 'shortcut' }]]))
  await ask('gs-unRegister', { accelerator })
  expect(await ask('gs-isRegistered', { accelerator })).toBe(false)
  // The stage answers false when nobody listens to the keys any more.
  expect(client.stage.press(accelerator)).toBe(false)
})

it('opens tools for diagnosis only while the client has the focus', async () => {
  const client = fakeShell()
  Object.assign(client.shell.ctx, { logPath: '/logs' })
  const main = client.addWindow(BrowserType.MessagerWindow)
  await registerDiagnosticKeys(client.shell)
  const keys = ['K', 'L', 'P'].map(letter => `Ctrl+Shift+Alt+${letter}`)
  // No window has the focus yet, so all three presses must come to nothing: still one window, and
  // no folder opened.
  keys.forEach(key => client.stage.press(key))
  expect([client.windows.length, client.stage.opened]).toEqual([1, []])
  Object.assign(client.shell.windowManager, { focusedWindow: main })
  keys.forEach(key => client.stage.press(key))
  expect(client.stage.opened).toEqual(['/logs'])
  expect(main.page.calls).toContainEqual({ name: 'openDevTools', args: [] })
  // The type is a set of bits, so the test asks for one bit and not for equality.
  expect(client.windows[1]!.browserType & BrowserType.TaskMangerWindow).toBeTruthy()
})
