import type { Events } from '#runtime/types'

type Listener = (...args: unknown[]) => void

/** The one way in which the runtime tells events. A listener that throws does not keep the others from hearing. */
export class Emitter<All extends Record<string, unknown[]>> implements Events<All> {
  readonly #listeners = new Map<keyof All, Set<Listener>>()

  on<Name extends keyof All>(event: Name, listener: (...args: All[Name]) => void) {
    const listeners = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, listeners.add(listener as Listener))
    return () => void listeners.delete(listener as Listener)
  }

  once<Name extends keyof All>(event: Name, listener: (...args: All[Name]) => void) {
    const end = this.on(event, (...args) => {
      end()
      listener(...args)
    })
    return end
  }

  emit<Name extends keyof All>(event: Name, ...args: All[Name]) {
    for (const listener of this.#listeners.get(event) ?? []) {
      try {
        listener(...args)
      } catch (error) {
        queueMicrotask(() => {
          throw error
        })
      }
    }
  }

  hasListener(event: keyof All) {
    return Boolean(this.#listeners.get(event)?.size)
  }
}
