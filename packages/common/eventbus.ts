import { logger } from './logger'
import type { PageEvents } from './pageEvents'

type Handler<Values extends unknown[]> = (...values: Values) => void
type Handlers<Events extends Record<keyof Events, unknown[]>> = {
  [Name in keyof Events]?: (...values: Events[Name]) => unknown
}

/** Typed by a map from event name to the list of values that its handlers get. */
export class EventBus<Events extends Record<keyof Events, unknown[]>> {
  readonly #handlers = new Map<keyof Events, Handler<never>[]>()

  $on<Name extends keyof Events>(event: Name, handler: Handler<Events[Name]>) {
    this.#handlers.set(event, [...(this.#handlers.get(event) ?? []), handler])
    return this
  }

  /** Without a handler, all subscriptions of the event end. */
  $off<Name extends keyof Events>(event: Name, handler?: Handler<Events[Name]>) {
    const left = handler ? (this.#handlers.get(event) ?? []).filter(other => other !== handler) : []
    if (left.length) this.#handlers.set(event, left)
    else this.#handlers.delete(event)
    return this
  }

  /** What it returns ends it. */
  hear(handlers: Handlers<Events>): () => void {
    const ends = (Object.keys(handlers) as (keyof Events)[]).map(event => {
      // of its own, so that the end concerns no other subscription of the same function
      const handler = (...values: Events[keyof Events]) => void handlers[event]?.(...values)
      this.$on(event, handler)
      return () => this.$off(event, handler)
    })
    return () => ends.forEach(end => end())
  }

  /** Whether anybody would hear the event now. */
  isHeard(event: keyof Events) {
    return this.#handlers.has(event)
  }

  /** Runs the handlers of this moment, in the order of their subscription, before it returns. */
  $emit<Name extends keyof Events>(event: Name, ...values: Events[Name]) {
    for (const handler of this.#handlers.get(event) ?? []) {
      try {
        ;(handler as Handler<Events[Name]>)(...values)
      } catch (error) {
        logger.error({ message: '事件回调执行失败', extra: { event, error } })
      }
    }
    return this
  }
}

export const $eventbus = new EventBus<PageEvents>()
