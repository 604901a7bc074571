import { useMainStore, useOutsideClick } from '#web/base'

/** What a quick command opens along with the panel comes up under the pointer: clicks count a little later. */
const untilSettled = 1000

/** Closes a settings panel by a click elsewhere, except on the bar above the page. */
export function useClosingClick(close: () => void): void {
  const since = performance.now() + (useMainStore().shortcutCommand ? untilSettled : 0)
  useOutsideClick(['settingStopPropagation', 'app-top-nav'], event => {
    if (event.timeStamp >= since) close()
  })
}
