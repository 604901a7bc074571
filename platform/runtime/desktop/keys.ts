/** A key with its modifiers, as 'Ctrl+Shift+K' names it. */
export interface Keys {
  ctrl: boolean
  alt: boolean
  shift: boolean
  /** Command on macOS, the Windows key elsewhere. */
  meta: boolean
  /** 'A', 'F5', 'Escape', '+'. */
  key: string
}

const modifiers: Record<string, 'ctrl' | 'alt' | 'shift' | 'meta' | undefined> = {
  ctrl: 'ctrl',
  control: 'ctrl',
  alt: 'alt',
  option: 'alt',
  shift: 'shift',
  cmd: 'meta',
  command: 'meta',
  super: 'meta',
  meta: 'meta',
  cmdorctrl: process.platform === 'darwin' ? 'meta' : 'ctrl',
}

/** The names of keys without a character; X11 calls them nearly the same. */
const named = [
  'Escape',
  'Enter',
  'Tab',
  'Space',
  'Backspace',
  'Delete',
  'Insert',
  'Home',
  'End',
  'PageUp',
  'PageDown',
  'Up',
  'Down',
  'Left',
  'Right',
  ...Array.from({ length: 24 }, (_, at) => `F${at + 1}`),
]
const otherNames: Record<string, string> = { esc: 'Escape', return: 'Enter', plus: '+' }

/** Nothing for a text that names no key. */
export function parseKeys(text: string): Keys | undefined {
  const words = text.endsWith('+') ? [...text.slice(0, -2).split('+'), '+'] : text.split('+')
  const last = words.pop()?.trim() ?? ''
  const keys: Keys = { ctrl: false, alt: false, shift: false, meta: false, key: '' }
  for (const word of words.filter(Boolean)) {
    const modifier = modifiers[word.trim().toLowerCase()]
    if (!modifier) return undefined
    keys[modifier] = true
  }
  const lower = last.toLowerCase()
  const key = otherNames[lower] ?? named.find(name => name.toLowerCase() === lower) ?? last.toUpperCase()
  if (key.length !== 1 && !named.includes(key)) return undefined
  return { ...keys, key }
}

/** One text for all ways to write the same keys. */
export function keysName(keys: Keys) {
  const { ctrl, alt, shift, meta, key } = keys
  return [ctrl && 'Ctrl', alt && 'Alt', shift && 'Shift', meta && 'Meta', key].filter(Boolean).join('+')
}
