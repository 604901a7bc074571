/*
 * Turns shortcut texts into the numbers that the host registers, and remembers who holds which
 * keys. Entries in `held` go by the name of the parsed keys, not by the text as given, while the
 * host reports a press by id alone, which is then searched among the entries. Registering claims
 * the name first and asks the host afterwards, so a refusal has to undo the claim.
 */
import type { Host } from '#runtime/desktop/host/host'
import { type Keys, keysName, parseKeys } from '#runtime/desktop/keys'
import type { SystemShortcuts } from '#runtime/desktop/releasable'

/** The system's numbers of keys. Signs lie where an American keyboard has them. */
const codes: Record<string, number | undefined> = {
  Backspace: 0x08,
  Tab: 0x09,
  Enter: 0x0d,
  Escape: 0x1b,
  Space: 0x20,
  PageUp: 0x21,
  PageDown: 0x22,
  End: 0x23,
  Home: 0x24,
  Left: 0x25,
  Up: 0x26,
  Right: 0x27,
  Down: 0x28,
  Insert: 0x2d,
  Delete: 0x2e,
  ';': 0xba,
  '=': 0xbb,
  '+': 0xbb,
  ',': 0xbc,
  '-': 0xbd,
  '.': 0xbe,
  '/': 0xbf,
  '`': 0xc0,
  '[': 0xdb,
  '\\': 0xdc,
  ']': 0xdd,
  "'": 0xde,
}
/** The key held down counts once. */
const withoutRepeat = 0x4000

export function toHotKey({ ctrl, alt, shift, meta, key }: Keys) {
  const letter = /^[A-Z\d]$/.test(key) ? key.charCodeAt(0) : undefined
  const functionKey = /^F(\d+)$/.exec(key)
  // F1 is 0x70, so F12 gives 0x6f + 12 = 0x7b. Capital letters and digits have their character
  // code as key number.
  const code = letter ?? (functionKey ? 0x6f + Number(functionKey[1]) : codes[key])
  const modifiers = Number(alt) + 2 * Number(ctrl) + 4 * Number(shift) + 8 * Number(meta) + withoutRepeat
  return code === undefined ? undefined : { modifiers, code }
}

export function createShortcuts(host: Host): SystemShortcuts {
  let lastId = 0
  const held = new Map<string, { id: number; pressed: () => void; end: () => void }>()
  host.on('key', id => [...held.values()].find(each => each.id === id)?.pressed())
  const nameOf = (text: string) => {
    const keys = parseKeys(text)
    return keys && keysName(keys)
  }
  return {
    async register(text, pressed) {
      const keys = parseKeys(text)
      const hotKey = keys && toHotKey(keys)
      if (!hotKey || held.has(keysName(keys))) return false
      // Ids are not used twice, so a late press of a released shortcut finds no entry.
      const id = ++lastId
      const take = () => host.call('registerKey', { id, ...hotKey })
      // Its name is taken at once: two may ask for the same keys.
      held.set(keysName(keys), { id, pressed, end: host.keep(() => void take().catch(() => {})) })
      const taken = await take().catch(() => false)
      // While the host was answering, the keys may have been released and claimed again under
      // another id; that newer entry must stay.
      if (!taken && held.get(keysName(keys))?.id === id) {
        held.get(keysName(keys))!.end()
        held.delete(keysName(keys))
      }
      return taken
    },
    unregister(text) {
      const name = nameOf(text)
      const known = name && held.get(name)
      if (!known) return
      known.end()
      held.delete(name)
      host.tell('unregisterKey', { id: known.id })
    },
    isRegistered(text) {
      const name = nameOf(text)
      return name !== undefined && held.has(name)
    },
  }
}
