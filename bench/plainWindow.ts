/*
 * Prepares a folder with an empty page and a preload script, and starts the runtime on it as often
 * as asked. The starts share one profile, so later ones find what the first left there. Whoever
 * calls start must stop its runtime, while time does so itself.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startRuntime } from '#runtime'
import { HeadlessDesktop } from '#runtime/desktop/headless'

/** The runtime alone, with one empty window: what no start of the client can be quicker than. */
export function plainWindow() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  writeFileSync(join(folder, 'index.html'), '<!doctype html><title>page</title>')
  writeFileSync(join(folder, 'preload.js'), 'globalThis.bridge = runtime')
  const profile = join(folder, 'profile')

  async function start() {
    const begin = performance.now()
    const runtime = await startRuntime({
      profile,
      headless: true,
      pages: folder,
      preloads: { own: join(folder, 'preload.js') },
      desktop: new HeadlessDesktop(profile),
      icon: join(process.cwd(), 'assets/app_imgs/icon.png'),
    })
    const { page } = await runtime.windows.create({ page: 'index.html' })
    return { runtime, page, took: performance.now() - begin }
  }

  return {
    start,
    async time() {
      const { runtime, took } = await start()
      // The figure is already taken, so stopping is not part of it.
      await runtime.stop()
      return took
    },
    // Only after each runtime has stopped, since the profile lies in this folder.
    remove: () => rmSync(folder, { recursive: true, force: true, maxRetries: 3 }),
  }
}
