import type { WindowKind } from '#constant/browserKinds'
import { windowClosing } from '#constant/windowClosing'
import type { Shell } from '#main/types'
import { saysYes } from '#main/windows/saysYes'
import type { Window } from '#runtime/types'

/** A waiting page costs memory, and a new one the user's time. */
const patience = 5 * 60_000

const asksToStay = `!dispatchEvent(new Event('${windowClosing}', { cancelable: true }))`

/**
 * The window of the kind may be made before it is wanted, and hides when it is closed. It goes when nobody has wanted
 * it for a while.
 */
export function lingerWhenClosed(shell: Shell, kind: WindowKind) {
  const leaving = new WeakMap<Window, NodeJS.Timeout>()
  const stay = (window: Window) => clearTimeout(leaving.get(window))
  function wait(window: Window) {
    stay(window)
    leaving.set(window, setTimeout(() => void window.destroy(), patience).unref())
  }
  shell.windowManager.extend(kind, {
    setUp({ nativeWindow }) {
      wait(nativeWindow)
      nativeWindow.on('close', event => {
        if (shell.isEnding || !nativeWindow.visible) return
        event.prevent()
        void saysYes(nativeWindow.page, asksToStay).then(stays => {
          if (stays || nativeWindow.closed) return
          void nativeWindow.hide()
          wait(nativeWindow)
        })
      })
      nativeWindow.on('shown', () => stay(nativeWindow))
      nativeWindow.once('closed', () => stay(nativeWindow))
    },
    // its page shows it a moment later
    onWanted: ({ nativeWindow }) => nativeWindow.visible || wait(nativeWindow),
  })
}
