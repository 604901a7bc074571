import { type Clock, systemClock } from '#common/clock'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import type { Invoke } from '#preload/signatures'

/** A burst of messages changes the number once. */
const pause = 1000

const badgeText = (count: number) => (count > 99 ? '99+' : count ? String(count) : '')

/** The number on the application's picture and beside its tray icon, which only macOS has. */
export function createBadge(ask: Invoke, clock: Clock) {
  let cancel = () => {}

  async function show(text: string) {
    const shown = await Promise.allSettled([
      ask('app-dock-setBadge', { text }),
      ask('tray-setTitle', { title: text }),
    ])
    for (const result of shown) {
      if (result.status === 'rejected') {
        logger.error({ message: '更新未读角标失败', extra: { error: result.reason } })
      }
    }
  }

  return {
    setUnreadNum({ unreadTotalNum }: { unreadTotalNum: number }) {
      cancel()
      cancel = clock.after(pause, () => void show(badgeText(unreadTotalNum)))
    },
    clearBadge() {
      cancel()
      return show('')
    },
  }
}

export const { setUnreadNum, clearBadge } = createBadge(askShell, systemClock)
