import type { Digest } from '#im/cache'
import { IMFoldDigest } from '#im/cache/digests/foldDigest'

const steps = new Map([
  [38, -1],
  [40, 1],
])

/** Fields keep their arrows; the composer lets them go while it is empty. */
function isTyping(field: EventTarget | null): boolean {
  if (!(field instanceof HTMLElement)) return false
  if (field.matches('input, textarea, select')) return true
  const editor = field.closest('[contenteditable="true"]')
  if (!editor) return false
  return (
    !editor.closest('#KW_IM_Message') || Boolean(editor.textContent?.trim() || editor.querySelector('img'))
  )
}

/** Which way a key asks to go in the list: up, down, or nowhere. */
export function stepOf(event: KeyboardEvent): number {
  const { ctrlKey, altKey, shiftKey, metaKey, defaultPrevented, keyCode, target } = event
  if (ctrlKey || altKey || shiftKey || metaKey || defaultPrevented || isTyping(target)) return 0
  return steps.get(keyCode) ?? 0
}

/** The next conversation that way. The list is a ring, and folds are stepped over. */
export function neighbourOf(id: string, step: number, entries: Digest[]): Digest | undefined {
  const conversations = entries.filter(entry => !(entry instanceof IMFoldDigest))
  const { length } = conversations
  const from = conversations.findIndex(entry => entry.id === id)
  return conversations[((from < 0 && step < 0 ? 0 : from) + step + length) % length]
}
