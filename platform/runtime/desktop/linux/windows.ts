import { setTimeout as sleep } from 'node:timers/promises'
import { type XEvent } from 'x11'
import { LinuxWindow } from '#runtime/desktop/linux/window'
import type { XServer } from '#runtime/desktop/linux/xserver'
import type { NativeWindows } from '#runtime/types'

const patience = 1000
/** Windows that a search still looks at. */
const remembered = 60

/** Finds the browser's windows by their title: all that tells which page made which one. */
export async function createWindows(x: XServer): Promise<NativeWindows> {
  const newest = (await x.numbers(x.root, '_NET_CLIENT_LIST')).toReversed().slice(0, remembered)
  const known = new Map<number, LinuxWindow>()
  x.select(x.root, 'SubstructureNotify')
  x.on(x.root, (event: XEvent) => {
    if (event.name !== 'CreateNotify' || event.overrideRedirect) return
    newest.unshift(event.wid)
    newest.length = Math.min(newest.length, remembered)
  })

  const titleOf = async (window: number) => {
    const title = await x.property(window, '_NET_WM_NAME')
    return (title.length ? title : await x.property(window, 'WM_NAME')).toString()
  }
  const search = async (mark: string) => {
    // Others may come up while the titles are read.
    const windows = [...newest]
    const titles = await Promise.all(windows.map(window => titleOf(window).catch(() => '')))
    return windows[titles.findIndex(title => title.includes(mark))]
  }

  return {
    async find(mark) {
      for (const limit = Date.now() + patience; Date.now() < limit; await sleep(5)) {
        const id = await search(mark)
        if (id === undefined) continue
        const window = known.get(id) ?? (await LinuxWindow.open(x, id))
        known.set(id, window)
        window.once('gone', () => known.delete(id))
        return window
      }
      return undefined
    },
  }
}
