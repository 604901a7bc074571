import { setTimeout as sleep } from 'node:timers/promises'
import x11, { type XEvent } from 'x11'
import type { XServer } from '#runtime/desktop/linux/xserver'

const { ButtonPress, ButtonRelease, PointerMotion } = x11.eventMask as Record<string, number>
const inputOnly = 2
/** Larger than any window, which cuts off the rest. */
const side = 0x7fff
/** How long a program may take to sign its window. */
const patience = 2000

/**
 * The windows of the process lie above the given one, which takes no presses until the answered function is called:
 * window managers keep the dialog in front, but let clicks through to the page behind it.
 */
export function standBefore(x: XServer, parent: number, pid: number) {
  const { client, root, atoms } = x
  const shield = client.AllocID()
  const eventMask = ButtonPress! | ButtonRelease! | PointerMotion!
  client.CreateWindow(shield, parent, 0, 0, side, side, 0, 0, inputOnly, 0, { eventMask })
  client.MapWindow(shield)

  async function tie(window: number) {
    for (const limit = Date.now() + patience; Date.now() < limit; await sleep(2)) {
      const [owner] = await x.numbers(window, '_NET_WM_PID')
      if (!owner) continue
      if (owner === pid) client.ChangeProperty(0, window, atoms.WM_TRANSIENT_FOR, atoms.WINDOW, 32, [parent])
      return
    }
  }
  x.select(root, 'SubstructureNotify')
  const end = x.on(root, (event: XEvent) => {
    if (event.name === 'CreateNotify' && !event.overrideRedirect) void tie(event.wid).catch(() => {})
  })
  return () => {
    end()
    client.DestroyWindow(shield)
  }
}
