import { isMac } from '#main/platform'
import type { Page } from '#runtime/types'

const command = isMac ? 'Cmd' : 'Ctrl'
const digits = Array.from({ length: 10 }, (_, digit) => String(digit))
const devTools = isMac ? 'Cmd+Alt+I' : 'Ctrl+Shift+I'

interface Keys {
  refresh(): void
  remove(): void
  /** '0' to '9'. */
  switchTo(digit: string): void
  openDevTools(): void
}

/** The keys by which one works with tabs, whether the strip or a tab has the keyboard. */
export function hearTabKeys(page: Page, keys: Keys) {
  const actions: Record<string, () => void> = {
    [`${command}+R`]: keys.refresh,
    F5: keys.refresh,
    [`${command}+W`]: keys.remove,
    [devTools]: keys.openDevTools,
    ...Object.fromEntries(digits.map(digit => [`${command}+${digit}`, () => keys.switchTo(digit)])),
  }
  page.claimKeys(Object.keys(actions))
  page.on('key', key => actions[key]?.())
}
