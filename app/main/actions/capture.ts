import { createCaptureManager } from '#main/capture/captureManager'
import { defineActions, type Shell } from '#main/types'

/** Pictures of the screen. The finished one goes to the page that asked. */
export function captureActions(shell: Shell) {
  const manager = createCaptureManager(shell)
  return defineActions({
    'cut-screen': (window, { isHide }: { isHide?: boolean; from?: string }) =>
      void manager.launch(window, isHide),
    'prepare-screen-cache': () => manager.prepare(),
    'clean-screen-cache': () => manager.clean(),
    'update-screen-cache': () => manager.renew(),
  })
}
