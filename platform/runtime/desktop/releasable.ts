/*
 * Keeps its own list of wanted shortcuts beside what the system holds. Letting go empties the
 * system but not the list, from which taking back registers them again. Registering is
 * asynchronous, so its outcome is compared with the list afterwards.
 */
import { keysName, parseKeys } from '#runtime/desktop/keys'
import type { Shortcuts } from '#runtime/types'

export type SystemShortcuts = Pick<Shortcuts, 'register' | 'unregister' | 'isRegistered'>

const nameOf = (text: string) => {
  const keys = parseKeys(text)
  return keys && keysName(keys)
}

/** Keys that can be let go of for a while: who presses them then writes them, and does not carry them out. */
export function releasable(system: SystemShortcuts): Shortcuts {
  const kept = new Map<string, { text: string; pressed: () => void }>()
  let isReleased = false

  async function take(name: string, text: string, pressed: () => void) {
    const own = { text, pressed }
    // Listed before the wait, so a second registration of the same keys is refused and
    // `unregister` finds them.
    kept.set(name, own)
    const isTaken = await system.register(text, pressed)
    // they may have been given up meanwhile
    if (isTaken && (isReleased || !kept.has(name))) system.unregister(text)
    // A late refusal must not remove a newer entry of the same name.
    if (!isTaken && kept.get(name) === own) kept.delete(name)
    return isTaken
  }

  return {
    async register(text, pressed) {
      const name = nameOf(text)
      return name !== undefined && !kept.has(name) && take(name, text, pressed)
    },
    unregister(text) {
      const name = nameOf(text)
      if (!name || !kept.delete(name)) return
      system.unregister(text)
    },
    isRegistered: text => kept.has(nameOf(text) ?? ''),
    release() {
      isReleased = true
      for (const { text } of kept.values()) system.unregister(text)
    },
    async takeBack() {
      if (!isReleased) return
      // This has to come first, or `take` would give the keys back at once.
      isReleased = false
      await Promise.all([...kept].map(([name, { text, pressed }]) => take(name, text, pressed)))
    },
  }
}
