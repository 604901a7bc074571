import { type Messaging, type PageLogger } from '#preload/bridge'
import { type GrowlRequest } from '#preload/localActionTypes'

type Click = NonNullable<GrowlRequest['onclick']>

/** Tells the user something outside of the window. Click handlers stay here; the shell knows them by an id. */
export function createGrowl(messaging: Messaging, logger: Pick<PageLogger, 'error'>) {
  const clicks = new Map<string, Click>()
  let count = 0

  messaging.on('notification.custom.callback', (_event, { callbackId, data }) => {
    const click = clicks.get(callbackId)
    clicks.delete(callbackId)
    click?.({ currentTarget: { data } })
  })
  messaging.on('notification.custom.release', (_event, { callbackId }) => void clicks.delete(callbackId))

  async function show({ onclick, silent: _silent, renotify: _renotify, ...request }: GrowlRequest) {
    const callbackId = onclick ? `custom-notification-${Date.now()}-${++count}` : ''
    if (onclick) clicks.set(callbackId, onclick)
    try {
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
