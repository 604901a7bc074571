/*
 * Keeps listeners by name in shared state and calls them in the order they were added; one added
 * twice is called twice.
 */
import { __shared } from '../shared'

type Listener = (...values: unknown[]) => void

function checked(listener: unknown) {
  if (typeof listener !== 'function') throw new Error('callback must be a function')
  return listener as Listener
}

const listenersOf = (name: string) => (Object.hasOwn(__shared.__events, name) ? __shared.__events[name]! : [])

/** Cards speak with one another by these. */
export function addEvent(name: string, listener: Listener) {
  // Adding and removing both store a new list, so an `execEvent` that is under way finishes with
  // the old one.
  __shared.__events[name] = [...listenersOf(name), checked(listener)]
}

export function removeEvent(name: string, listener: Listener) {
  const index = listenersOf(name).indexOf(checked(listener))
  if (index >= 0) __shared.__events[name] = listenersOf(name).toSpliced(index, 1)
}

export const execEvent = (name: string, ...values: unknown[]) =>
  listenersOf(name).forEach(listener => listener(...values))
