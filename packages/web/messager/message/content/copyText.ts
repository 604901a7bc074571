import { getImageTextPlainText, getMessagePlainText } from '#common/messageText'
import { askShell } from '#common/shell'
import { escapeHtml } from '#common/text'
import { extendTypeOf, getRobotMessagePermissions } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { copyPicture } from '../copyPicture'

/** Expressions are copied as their codes, and links as their addresses. */
const pieceOf = (node: Node) =>
  (node instanceof HTMLElement && (node.dataset.text ?? node.dataset.href)) || node.textContent || ''

const textIn = (block: Node) => [...block.childNodes].map(pieceOf).join('')

/** What the user has selected, as it reads; nothing without a selection. */
export function selectedText(selection = getSelection()): string | undefined {
  if (selection?.type !== 'Range') return
  const range = selection.getRangeAt(0)
  const { commonAncestorContainer: ancestor } = range
  const fragment = range.cloneContents()
  if (!(ancestor instanceof Element) || !fragment.querySelector('img, a')) return selection.toString()
  if (ancestor.closest('.copy-tag')) return textIn(fragment)
  return [...fragment.querySelectorAll('.copy-tag')].map(textIn).join('\n')
}

function wholeText(message: IMMessage): string {
  const { data } = message
  const text =
    extendTypeOf(message) === 'imageTextMessage'
      ? getImageTextPlainText(data)
      : getMessagePlainText(data, 'copy')
  const whole = text || String(data.content ?? '')
  // Cards are written as markup. In what people write, an "&lt;" is meant as it stands.
  return getRobotMessagePermissions(message) ? escapeHtml(whole) : whole
}

/** Copies the selection, else what was clicked, else the whole message. */
export async function copyText(message: IMMessage, event?: Event) {
  event?.preventDefault()
  const selected = selectedText()
  const clicked = event?.target instanceof HTMLElement ? event.target : undefined
  if (!selected && clicked instanceof HTMLImageElement && !clicked.dataset.text) {
    return copyPicture(clicked.src)
  }
  const text = selected || (clicked?.dataset.text ?? wholeText(message))
  await askShell('clipboard-writeText', { text: text.trim() })
}
