import { onScopeDispose } from 'vue'
import { $eventbus } from '#common/eventbus'

/** Hears events of the page's bus for as long as the component lives. */
export const useBusEvents = (handlers: Parameters<typeof $eventbus.hear>[0]): void =>
  onScopeDispose($eventbus.hear(handlers))
