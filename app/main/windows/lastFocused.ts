import type { BrelWindow } from '#main/types'

export const lastFocused = (windows: readonly BrelWindow[]): BrelWindow | undefined =>
  windows.toSorted((a, b) => b.lastFocusedTime - a.lastFocusedTime)[0]
