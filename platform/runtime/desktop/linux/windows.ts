import { setTimeout as sleep } from 'node:timers/promises'
import type { XEvent } from 'x11'
import { LinuxWindow } from '#runtime/desktop/linux/window'
import type { XServer } from '#runtime/desktop/linux/xserver'
import type { NativeWindow } from '#runtime/types'

/** How long the browser may take to bring up a window. */
const patience = 5000

/** Finds the browser's windows when they come up, and veils them until they are hidden the first time. */
export function createWindows(x: XServer) {
  const searches = new Set<number[]>()
  x.select(x.root, 'SubstructureNotify')
  x.on(x.root, (event: XEvent) => {
    if (event.name === 'CreateNotify' && !event.overrideRedirect)
      searches.forEach(made => made.push(event.wid))
  })

  /** Two names, each ended by a zero: the window's own, and that of its program. */
  const classOf = async (window: number) => (await x.property(window, 'WM_CLASS')).toString().split('\0')[0]

  return {
    async next(windowClass: string): Promise<NativeWindow | undefined> {
      const made: number[] = []
      searches.add(made)
      try {
        for (const limit = Date.now() + patience; Date.now() < limit; await sleep(2)) {
          for (const id of made) {
            // One that is gone again was none of the client's.
            if ((await classOf(id).catch(() => '')) !== windowClass) continue
            const window = await LinuxWindow.open(x, id)
            await window.veil()
            while (!(await window.isMapped())) await sleep(2)
            return window
          }
        }
        return undefined
      } finally {
        searches.delete(made)
      }
    },
  }
}
