export interface KeyCombination {
  hasModifier: boolean
  /** With a modifier and a main key it can be a shortcut. */
  isComplete: boolean
  /** As the user reads it. */
  show: string
  /** As the shell takes it. */
  accelerator: string
}

type PressedKey = Pick<KeyboardEvent, 'keyCode' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/** Letters and digits of the main block. The key's code, since Shift and Option change what it writes. */
const isMainKey = (code: number) => (code >= 65 && code <= 90) || (code >= 48 && code <= 57)

export function readKeys(pressed: PressedKey, isMac: boolean): KeyCombination {
  const { ctrlKey, metaKey, altKey, shiftKey, keyCode } = pressed
  const held = [
    { isHeld: ctrlKey, mac: '⌃', other: 'Ctrl', word: 'Ctrl' },
    { isHeld: metaKey && !ctrlKey && isMac, mac: '⌘', other: '', word: 'Cmd' },
    { isHeld: altKey, mac: '⌥', other: 'Alt', word: 'Option' },
    { isHeld: shiftKey, mac: '⇧', other: 'Shift', word: 'Shift' },
  ].filter(({ isHeld }) => isHeld)
  const main = isMainKey(keyCode) ? String.fromCharCode(keyCode) : ''
  return {
    hasModifier: held.length > 0,
    isComplete: held.length > 0 && main !== '',
    show: held.map(({ mac, other }) => `${isMac ? mac : other} + `).join('') + main,
    accelerator: held.map(({ word }) => `${word}+`).join('') + main,
  }
}
