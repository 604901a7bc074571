import type { Page, StartOptions } from '#runtime'
import { type Stage, loaded, next } from './stage'

/** A window whose service is the stage's site, and what puts pages of that site into it. */
export async function openHostWindow(stage: Stage, options: Partial<StartOptions> = {}) {
  const { site } = stage
  const runtime = await stage.start({ serviceOrigins: [site.url], ...options })
  runtime.ipc.handle('echo', (_from, ...args: unknown[]) => args)
  runtime.ipc.handleSync('echo', (from, ...args: unknown[]) => [from.id, ...args])
  const window = await runtime.windows.create({ page: 'index.html' })
  await loaded(window.page)

  return {
    runtime,
    window,
    addWeb: async (path: string, partition = 'persist:web') =>
      loaded(await window.addView({ session: runtime.session(partition), url: site.url + path })),
    addGuest: async (path: string, partition = 'persist:guest') => {
      const arrived = next<[Page]>(window.page, 'guest')
      await window.page.evaluate(`{
        globalThis.heard = []
        globalThis.guest = bridge.createGuest({ partition: '${partition}' })
        guest.on('message', (...message) => heard.push(message))
        document.body.append(guest.element)
        guest.load('${site.url + path}')
      }`)
      return loaded((await arrived)[0])
    },
  }
}
export type HostWindow = Awaited<ReturnType<typeof openHostWindow>>
