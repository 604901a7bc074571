import { onScopeDispose } from 'vue'
import { $eventbus } from '#common/eventbus'
import { type PageEvents } from '#common/pageEvents'

type Handlers = { [Name in keyof PageEvents]?: (...values: PageEvents[Name]) => void }

/** Hears events of the page's bus for as long as the component lives. */
export function useBusEvents(handlers: Handlers): void {
  const all = Object.entries(handlers) as [keyof PageEvents, (...values: unknown[]) => void][]
  for (const [event, handler] of all) $eventbus.$on(event, handler)
  onScopeDispose(() => {
    for (const [event, handler] of all) $eventbus.$off(event, handler)
  })
}
