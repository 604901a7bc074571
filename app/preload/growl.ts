import type { Messaging, PageLogger } from '#preload/bridge'
import type { GrowlRequest } from '#preload/localActionTypes'

type Click = NonNullable<GrowlRequest['onclick']>

interface Parts {
  messaging: Messaging
  logger: Pick<PageLogger, 'info' | 'error'>
  playSound(): void
}

/** Notices that come within this time make one sound. */
const soundPause = 300

export function playMessageSound() {
  const sound = new Audio('audio/msg.ogg')
  sound.volume = 0.6
  // The browser may refuse, as long as nobody has touched the page.
  sound.play().catch(() => {})
}

/** Tells the user something outside of the window. Click handlers stay here; the shell knows them by an id. */
export function createGrowl({ messaging, logger, playSound }: Parts) {
  const clicks = new Map<string, Click>()
  let count = 0
  let soundTimer: ReturnType<typeof setTimeout> | undefined

  messaging.on('notification.custom.callback', (_event, { callbackId, data }) => {
    const click = clicks.get(callbackId)
    clicks.delete(callbackId)
    click?.({ currentTarget: { data } })
  })
  messaging.on('notification.custom.release', (_event, { callbackId }) => void clicks.delete(callbackId))

  async function isSwitchedOff() {
    try {
      const { supported, enabled } = await messaging.invoke('notification.getStatus')
      return supported && !enabled
    } catch (error) {
      logger.error('查询系统通知开关失败，按开启处理', { error })
      return false
    }
  }

  async function show({ onclick, silent, renotify: _renotify, ...request }: GrowlRequest) {
    if (await isSwitchedOff()) return logger.info('系统通知已禁用，跳过通知提醒展示')
    if (silent === false) {
      clearTimeout(soundTimer)
      soundTimer = setTimeout(playSound, soundPause)
    }
    const callbackId = onclick ? `custom-notification-${Date.now()}-${++count}` : ''
    if (onclick) clicks.set(callbackId, onclick)
    try {
      // Whatever keeps the pop-up from showing, the shell has the desktop's own notices.
      await messaging.invoke('notification.custom.show', { ...request, callbackId })
    } catch (error) {
      clicks.delete(callbackId)
      logger.error('自定义通知展示失败，降级处理', { error })
    }
  }

  return (request: GrowlRequest) => {
    if (request.title && request.message) void show(request)
  }
}
