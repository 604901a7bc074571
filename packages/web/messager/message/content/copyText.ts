import { fieldsOf, textOf } from '#common/json'
import { askShell } from '#common/shell'
import { escapeHtml } from '#common/text'
import { extendTypeOf, getRobotMessagePermissions } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE, getImageTextPlainText, getMessagePlainText, isCard } from '#im/client'
import { copyPicture } from '../copyPicture'

/** Expressions are copied as their codes, and links as their addresses, unless the range holds only a part of one. */
function textIn(node: Node, range: Range): string {
  if (!range.intersectsNode(node)) return ''
  if (node instanceof Text) {
    const start = node === range.startContainer ? range.startOffset : 0
    return node.data.slice(start, node === range.endContainer ? range.endOffset : undefined)
  }
  const inner = [...node.childNodes].map(child => textIn(child, range)).join('')
  const { text, href } = node instanceof HTMLElement ? node.dataset : ({} as DOMStringMap)
  return text ?? (href && inner === node.textContent ? href : inner)
}

/**
 * What the user has selected in messages, as it reads: a line for each text, and nothing of what stands around them. The
 * menu of a message copies no words of others.
 */
function selectedText(menuOf?: string): string {
  const selection = getSelection()
  if (selection?.type !== 'Range') return ''
  const range = selection.getRangeAt(0)
  const row = menuOf ? document.getElementById(menuOf) : undefined
  if (row && !range.intersectsNode(row)) return ''
  const texts = [...document.querySelectorAll('.copy-tag')].map(block => textIn(block, range))
  return texts.filter(Boolean).join('\n')
}

function wholeText(message: IMMessage): string {
  const { data } = message
  if (data.contentType === MESSAGE_CONTENT_TYPE.AUDO) {
    return String(escapeHtml(textOf(fieldsOf(data.content).text)))
  }
  const text =
    extendTypeOf(message) === 'imageTextMessage'
      ? getImageTextPlainText(data)
      : getMessagePlainText(data, 'copy')
  const whole = text || String(data.content ?? '')
  // Cards are written as markup. In what people write, an "&lt;" is meant as it stands.
  return getRobotMessagePermissions(message) ? escapeHtml(whole) : whole
}

/** Expressions are text, and the icons of a card only adorn it. */
const isPicture = (image: HTMLImageElement, { data }: IMMessage) =>
  !image.dataset.text && (!isCard(data.extend) || Boolean(image.closest('.picture')))

/** Copies the selection, else what was clicked, else the whole message. */
export async function copyText(message: IMMessage, event?: Event) {
  event?.preventDefault()
  const selected = selectedText(event?.type === 'copy' ? undefined : message.id)
  const clicked = event?.target instanceof HTMLElement ? event.target : undefined
  if (!selected && clicked instanceof HTMLImageElement && isPicture(clicked, message)) {
    return copyPicture(clicked.src)
  }
  const text = selected || (clicked?.dataset.text ?? wholeText(message))
  await askShell('clipboard-writeText', { text: text.trim() })
}
