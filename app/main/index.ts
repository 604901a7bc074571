import { join } from 'node:path'
import { startRuntime } from '#runtime'
import { openDesktop } from '#runtime/desktop/openDesktop'
import { readStartOptions } from '#main/startOptions'

const root = join(import.meta.dirname, '../..')
const { profile, headless, debugPort, pages } = readStartOptions(root)

const desktop = await openDesktop({ profile, headless })
if (await desktop.application.lock(profile, process.argv)) {
  const runtime = await startRuntime({
    profile,
    headless,
    debugPort,
    pages,
    preloads: { own: join(root, 'dist/preload/own.js') },
    desktop,
    chromium: process.env.KORVANE_CHROMIUM,
  })
  const window = await runtime.windows.create({
    page: 'index.html',
    title: 'Korvane',
    width: 1050,
    height: 630,
  })
  desktop.application.on('secondStart', () => void window.show())
  const end = async () => {
    await runtime.stop()
    await desktop.close()
    process.exit()
  }
  window.once('closed', end)
  runtime.once('browserGone', end)
  process.once('SIGINT', end)
  process.once('SIGTERM', end)
} else {
  await desktop.close()
}
