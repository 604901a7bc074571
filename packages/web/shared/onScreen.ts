import { onActivated, onDeactivated, onScopeDispose } from 'vue'

/** The page lives on while the user is in another section. Tells whether it is on the screen. */
export function useOnScreen(): () => boolean {
  let isShown = true
  onActivated(() => void (isShown = true))
  onDeactivated(() => void (isShown = false))
  onScopeDispose(() => void (isShown = false))
  return () => isShown
}
