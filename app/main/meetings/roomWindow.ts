/*
 * Keeps one room window by the address it shows. Asking for the same address again brings that
 * window forward, another address replaces it, and null closes it.
 */
import type { Shell } from '#main/types'
import type { Window } from '#runtime/types'

const size = { width: 560, height: 420 }

/** Shows the page of a stand-in's meeting or receiver. Who closes the window leaves. */
export function createRoomWindow({ runtime, loggers, getLang }: Shell, title: string, leave: () => void) {
  // The promise is kept, not the window, so that a second call during the opening waits for the
  // same window.
  let shown: { address: string; window: Promise<Window> } | undefined

  async function open(address: string) {
    const window = await runtime.windows.create({
      ...size,
      minSize: { width: 360, height: 300 },
      center: true,
      frame: true,
      title: getLang(title),
    })
    const view = await window.addView({ session: runtime.session('persist:meeting'), kind: 'web' })
    view.setBounds({ x: 0, y: 0, ...size }, { width: true, height: true })
    view.on('titled', title => window.setTitle(title))
    window.once('closed', () => {
      // When the window was replaced or closed from here, "shown" has already moved on, and nobody
      // is told to leave.
      if (shown?.address !== address) return
      shown = undefined
      leave()
    })
    await view.load(address)
    return window
  }

  return async (address: string | null) => {
    const before = shown
    try {
      if (address && address === before?.address) {
        const window = await before.window
        await window.restore()
        await window.show()
        await window.focus()
        return
      }
      // This has to come before the old window is destroyed, or its closing would look like the
      // user leaving.
      shown = address ? { address, window: open(address) } : undefined
      await (await before?.window)?.destroy()
      await shown?.window
    } catch (err) {
      // Forgotten only if no later call has put another address there; the next call then opens it
      // anew.
      if (shown?.address === address) shown = undefined
      loggers.logger.error('会议窗口打开失败', { err })
    }
  }
}
