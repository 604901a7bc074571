import { setTimeout as sleep } from 'node:timers/promises'
import type { Host } from '#runtime/desktop/host/host'
import type { NativeWindow, NativeWindows, QuietWindow } from '#runtime/types'

/** How long the browser may take to bring up a window. */
const patience = 5000

class WindowsWindow implements QuietWindow {
  constructor(
    private readonly host: Host,
    private readonly id: number,
  ) {}

  hide() {
    return this.host.call('changeWindow', { window: this.id, hidden: true })
  }
  show() {
    return this.host.call('changeWindow', { window: this.id, hidden: false })
  }

  /** Sizes, buttons and the title are left to the browser. */
  change({ level, taskbar, opacity, enabled, attention, parent }: Parameters<NativeWindow['change']>[0]) {
    const changes = {
      top: level && level !== 'normal',
      taskbar,
      opacity,
      enabled,
      attention,
      parent: parent instanceof WindowsWindow ? parent.id : parent === null ? 0 : undefined,
    }
    if (Object.values(changes).every(value => value === undefined)) return
    this.host.tell('changeWindow', { window: this.id, ...changes })
  }
}

/** The runtime opens one window at a time, so the next one is that which nobody has seen. */
export function createWindows(host: Host): NativeWindows {
  const seen = new Set<number>()
  return {
    async next() {
      for (const limit = Date.now() + patience; Date.now() < limit; await sleep(10)) {
        const found = await host.call('windows', { parent: process.pid }).catch(() => [])
        const id = found.find(each => !seen.has(each))
        if (id === undefined) continue
        seen.add(id)
        return new WindowsWindow(host, id)
      }
      return undefined
    },
  }
}
