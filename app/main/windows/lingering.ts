import type { WindowKind } from '#constant/browserKinds'
import { windowClosing } from '#constant/windowClosing'
import type { Shell } from '#main/types'
import { saysYes } from '#main/windows/saysYes'
import type { Window } from '#runtime/types'

const leaving = new WeakMap<Window, NodeJS.Timeout>()

/** Hidden it waits for its next use, and goes when nobody has wanted it for so long. */
export function waitHidden(window: Window, patience: number) {
  clearTimeout(leaving.get(window))
  leaving.set(window, setTimeout(() => window.visible || void window.destroy(), patience).unref())
  void window.hide()
}

/** A waiting page costs memory, and a new one the user's time. */
const patience = 5 * 60_000

const asksToStay = `!dispatchEvent(new Event('${windowClosing}', { cancelable: true }))`

/**
 * The window of the kind may be made before it is wanted, and hides when it is closed. It goes when nobody has wanted
 * it for a while.
 */
export function lingerWhenClosed(shell: Shell, kind: WindowKind) {
  shell.windowManager.extend(kind, {
    setUp({ nativeWindow }) {
      waitHidden(nativeWindow, patience)
      // what it shows was sent to its page, and the one that came in its place would stay empty
      nativeWindow.page.once('crashed', () => void nativeWindow.destroy())
      nativeWindow.on('close', event => {
        if (shell.isEnding || !nativeWindow.visible) return
        event.prevent()
        void saysYes(nativeWindow.page, asksToStay).then(stays => {
          if (!stays && !nativeWindow.closed) waitHidden(nativeWindow, patience)
        })
      })
    },
    // its page shows it a moment later
    onWanted: ({ nativeWindow }) => nativeWindow.visible || waitHidden(nativeWindow, patience),
  })
}
