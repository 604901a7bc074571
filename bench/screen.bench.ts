/*
 * Times the runtime's start until a window is shown on the session's display, then measures
 * further windows there. The session, the desktop and the profile folder are made once and shared
 * by all starts, so their setup is not in the times. Each runtime is stopped before the next one
 * starts on the same profile.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startRuntime } from '#runtime'
import { openDesktop } from '#runtime/desktop/openDesktop'
import { startSession } from '#runtime/testing/session'
import { measureFurtherWindows } from './furtherWindow'
import { report } from './report'

// The runtime's windows on a display, where the browser also sets up the desktop's toolkit.

const session = await startSession()
// Both variables must be set before the desktop and the runtime start, since child processes
// inherit them from here.
process.env.DISPLAY = session.display
process.env.DBUS_SESSION_BUS_ADDRESS = session.busAddress
const folder = mkdtempSync(join(tmpdir(), 'bench-'))
writeFileSync(join(folder, 'index.html'), '<!doctype html><title>page</title>')
const profile = join(folder, 'profile')
const desktop = await openDesktop({ profile, headless: false })
const icon = join(process.cwd(), 'assets/app_imgs/icon.png')

async function start() {
  const begin = performance.now()
  const runtime = await startRuntime({ profile, headless: false, pages: folder, preloads: {}, desktop, icon })
  // The window is made hidden and shown as a step of its own, so the time covers both.
  await (await runtime.windows.create({ page: 'index.html', show: false })).show()
  return { runtime, took: performance.now() - begin }
}

const first = await start()
report('first start with a new profile, to the first window on a screen', first.took, 3000)
await first.runtime.stop()
const starts: number[] = []
for (let turn = 0; turn < 5; turn++) {
  const { runtime, took } = await start()
  starts.push(took)
  await runtime.stop()
}
report('start to the first window on a screen', starts.toSorted((a, b) => a - b)[2]!, 800)

const { runtime } = await start()
await measureFurtherWindows(runtime, ' on a screen')

await runtime.stop()
// Taken down in reverse order: the runtime, the desktop, the session it ran in, then the folder.
await desktop.close()
await session.stop()
rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
