import type { CastTarget } from '#constant/screenCast'
import { createCastHost } from '#main/cast/castHost'
import { defineActions, type Shell } from '#main/types'

/** Casts to receivers in the same network. */
export function screenCastActions(shell: Shell) {
  const host = createCastHost(shell)
  return defineActions({
    'bjcast-initialize': window => host.initialize(window),
    'bjcast-start': (_window, target: CastTarget) => host.start(target),
    'bjcast-stop': () => void host.stop(),
    'bjcast-stopAndNotify': () => void host.stopAndNotifyWindow(),
    'bjcast-destroy': () => host.destroy(),
  })
}
