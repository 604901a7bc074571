/*
 * Compares two lists of displays by id and tells removals first, then additions and changes in the
 * order of the new list.
 */
import type { Emitter } from '#runtime/emitter'
import type { Display } from '#runtime/types'

type ScreenEvents = { added: [Display]; removed: [Display]; changed: [Display] }

export function tellDisplayChanges(events: Emitter<ScreenEvents>, before: Display[], now: Display[]) {
  const isIn = (displays: Display[], { id }: Display) => displays.some(display => display.id === id)
  for (const display of before) if (!isIn(now, display)) events.emit('removed', display)
  for (const display of now) {
    const old = before.find(({ id }) => id === display.id)
    // Known displays are compared as text, so a new object with equal fields tells nothing.
    if (!old) events.emit('added', display)
    else if (JSON.stringify(old) !== JSON.stringify(display)) events.emit('changed', display)
  }
}
