/**
 * Listens to what other windows, the shell and other features ask of the main view. What it returns ends that.
 * The session itself listens for "onValidTokenRequest", "onSpaceChanged" and "checkUserHasCommonTenant".
 */
export const startObservers = (): (() => void) => () => {}
