import { type WindowKind } from '#constant/browserKinds'
import { type Shell } from '#main/types'

/** A waiting page costs memory, and a new one the user's time. */
const patience = 5 * 60_000

/**
 * The window of the kind may be made before it is wanted, and hides when it is closed. It goes when nobody has wanted
 * it for a while.
 */
export function lingerWhenClosed(shell: Shell, kind: WindowKind) {
  shell.windowManager.extend(kind, {
    setUp({ nativeWindow }) {
      let leaving: NodeJS.Timeout
      const wait = () => {
        leaving = setTimeout(() => void nativeWindow.destroy(), patience).unref()
      }
      wait()
      nativeWindow.on('close', event => {
        if (shell.isEnding || !nativeWindow.visible) return
        event.prevent()
        void nativeWindow.hide()
        clearTimeout(leaving)
        wait()
      })
      nativeWindow.on('shown', () => clearTimeout(leaving))
      nativeWindow.once('closed', () => clearTimeout(leaving))
    },
  })
}
