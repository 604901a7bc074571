import x11 from 'x11'
import { type Keys, keysName, parseKeys } from '#runtime/desktop/keys'
import type { XServer } from '#runtime/desktop/linux/xserver'
import type { SystemShortcuts } from '#runtime/desktop/releasable'

const masks = { shift: 1, ctrl: 4, alt: 8, meta: 64 } as const
const modifierNames = ['shift', 'ctrl', 'alt', 'meta'] as const
/** Caps lock and number lock count as modifiers too: each key is taken with every state of theirs. */
const lockStates = [0, 2, 16, 18]
const symbolNames: Record<string, string> = {
  Enter: 'Return',
  Space: 'space',
  Backspace: 'BackSpace',
  PageUp: 'Page_Up',
  PageDown: 'Page_Down',
}

/** Characters stand for themselves; letters as they are without shift. */
function symbolOf({ key }: Keys) {
  if (key.length === 1) return key.toLowerCase().codePointAt(0)
  const symbol = x11.keySyms[`XK_${symbolNames[key] ?? key}`]
  return typeof symbol === 'object' ? symbol.code : symbol
}

export function createShortcuts(x: XServer): SystemShortcuts {
  const { client, root, display } = x
  const first = display.min_keycode
  /** By code and modifiers of the key. */
  const pressedBy = new Map<string, () => void>()
  const held = new Map<string, { code: number; modifiers: number }>()
  const grabId = (code: number, modifiers: number) => `${code}:${modifiers}`

  x.on(root, ({ name, keycode = 0, buttons = 0 }) => {
    if (name === 'KeyPress') pressedBy.get(grabId(keycode, buttons & (1 | 4 | 8 | 64)))?.()
  })

  /** 0 for a key that the keyboard lacks. */
  const codeOf = async (keys: Keys) => {
    const symbol = symbolOf(keys)
    const rows = await x.ask<number[][]>(done =>
      client.GetKeyboardMapping(first, display.max_keycode - first + 1, done),
    )
    const at = rows.findIndex(row => row[0] === symbol)
    // A character above another one, as '+' above '=', is found on its key too.
    const above = at < 0 ? rows.findIndex(row => row[1] === symbol) : at
    return above < 0 ? 0 : above + first
  }
  const release = ({ code, modifiers }: { code: number; modifiers: number }) => {
    if (!code) return
    for (const locks of lockStates) client.UngrabKey(root, code, modifiers | locks)
    pressedBy.delete(grabId(code, modifiers))
  }

  return {
    async register(text, pressed) {
      const keys = parseKeys(text)
      if (!keys || held.has(keysName(keys))) return false
      const name = keysName(keys)
      const modifiers = modifierNames.reduce((all, each) => (keys[each] ? all | masks[each] : all), 0)
      // Held from now on, so that a second registration meanwhile is refused.
      const grab = { code: 0, modifiers }
      held.set(name, grab)
      grab.code = await codeOf(keys)
      const take = (locks: number) =>
        x.ask<void>(done => client.GrabKey(root, 1, modifiers | locks, grab.code, 1, 1, done))
      const results = grab.code ? await Promise.allSettled(lockStates.map(take)) : []
      const isTaken = !grab.code || results.some(({ status }) => status === 'rejected')
      if (!isTaken && held.get(name) === grab) {
        pressedBy.set(grabId(grab.code, modifiers), pressed)
        return true
      }
      release(grab)
      if (held.get(name) === grab) held.delete(name)
      return false
    },
    unregister(text) {
      const keys = parseKeys(text)
      const grab = keys && held.get(keysName(keys))
      if (!grab) return
      release(grab)
      held.delete(keysName(keys))
    },
    isRegistered(text) {
      const keys = parseKeys(text)
      return keys !== undefined && held.has(keysName(keys))
    },
  }
}
