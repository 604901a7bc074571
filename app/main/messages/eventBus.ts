import type { EventBus, MessageRouter, Shell } from '#main/types'
import type { Page } from '#runtime/types'

interface Subscription {
  events: Set<string>
  end(): void
}

/** Events from the shell to the pages that subscribed to them. */
export function createEventBus(
  router: Pick<MessageRouter, 'answerPage'>,
  { runtime, loggers }: Pick<Shell, 'runtime' | 'loggers'>,
): EventBus {
  const subscriptions = new Map<number, Subscription>()

  const dropPage = (pageId: number) => {
    subscriptions.get(pageId)?.end()
    subscriptions.delete(pageId)
  }
  const subscriptionOf = (page: Page) => {
    const known = subscriptions.get(page.id)
    if (known) return known
    const forget = () => dropPage(page.id)
    // A reloaded page subscribes anew while its script runs.
    const listening = [page.once('closed', forget), page.on('navigated', ({ inPage }) => inPage || forget())]
    const made = { events: new Set<string>(), end: () => listening.forEach(stop => stop()) }
    subscriptions.set(page.id, made)
    return made
  }
  const emitToPage = (event: string, data: unknown, page: Page | undefined) => {
    try {
      page?.send('asynchronous-reply', { action: 'emit', data: { event, data } })
    } catch (error) {
      loggers.logger.error('事件发送失败', { event, error })
    }
  }

  router.answerPage('event-subscribe', (page, { event }: { event: string }) => {
    subscriptionOf(page).events.add(event)
  })
  router.answerPage('event-unsubscribe', (page, { event }: { event: string }) => {
    subscriptions.get(page.id)?.events.delete(event)
  })

  return {
    emit(event, data) {
      for (const [pageId, { events }] of subscriptions) {
        if (events.has(event)) emitToPage(event, data, runtime.page(pageId))
      }
    },
    emitToPage,
    emitToWin(event, data, window) {
      if (window && !window.isDestroyed()) emitToPage(event, data, window.webContents)
    },
    isSubscribed: (pageId, event) => subscriptions.get(pageId)?.events.has(event) ?? false,
    dropPage,
  }
}
