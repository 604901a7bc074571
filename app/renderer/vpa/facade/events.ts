type Listener = (...values: unknown[]) => void

const listeners = new Map<string, Listener[]>()

function checked(listener: unknown) {
  if (typeof listener !== 'function') throw new Error('callback must be a function')
  return listener as Listener
}

/** Cards speak with one another by these. */
export const addEvent = (name: string, listener: Listener) =>
  void listeners.set(name, [...(listeners.get(name) ?? []), checked(listener)])

export function removeEvent(name: string, listener: Listener) {
  const known = listeners.get(name) ?? []
  const index = known.indexOf(checked(listener))
  if (index >= 0) listeners.set(name, known.toSpliced(index, 1))
}

export const execEvent = (name: string, ...values: unknown[]) =>
  listeners.get(name)?.forEach(listener => listener(...values))
