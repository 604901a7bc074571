import { createEventBus } from '#main/messages/eventBus'
import { pageRelations } from '#main/messages/pageRelations'
import { createRelay } from '#main/messages/relay'
import { createRouter } from '#main/messages/router'
import type { EventBus, MessageRouter, Shell } from '#main/types'

/** The way of every message between the shell and the pages. */
export function createMessages(shell: Pick<Shell, 'runtime' | 'ctx' | 'loggers' | 'windowManager'>): {
  router: MessageRouter
  bus: EventBus
} {
  const relay = createRelay(shell)
  const router = createRouter(shell, pageRelations(shell, relay))
  router.on('sendToWebContents', relay.carry)
  return { router, bus: createEventBus(router, shell) }
}
