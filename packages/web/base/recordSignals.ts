import { type ShallowRef, shallowRef, toRaw, triggerRef } from 'vue'

/** One light signal for each record or list that somebody on the screen has read. */
const signals = new WeakMap<object, ShallowRef<void>>()

/**
 * Gives a cached record back; the render or computed value that called this runs again when the record changes.
 * The record stays the same object, so its fields are read in the same place: `follow(person)?.name`.
 */
export function follow<Value extends object | undefined>(record: Value): Value {
  if (!record) return record
  const key = toRaw(record)
  let signal = signals.get(key)
  if (!signal) signals.set(key, (signal = shallowRef()))
  void signal.value
  return record
}

/** Draws again whoever follows a record or a list; the cache calls it after each change. */
export function recordChanged(record: object) {
  const signal = signals.get(toRaw(record))
  if (signal) triggerRef(signal)
}
