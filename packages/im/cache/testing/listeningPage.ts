import { KWIMCache } from '..'
import type { PageCallbacks } from '../pageCallbacks'

/** A page that wants to hear of everything. `take` gives what it has heard since: names and values, in order. */
export function createListeningPage() {
  const heard: [name: string, ...values: unknown[]][] = []
  const callback =
    (name: string) =>
    (...values: unknown[]) =>
      void heard.push([name, ...values])
  KWIMCache.callbacks = new Proxy({} as PageCallbacks, { get: (_, name: string) => callback(name) })
  return {
    take: () => heard.splice(0),
    takeNames: () => heard.splice(0).map(([name]) => name),
  }
}
