import { fieldsOf, recordsOf, textOf } from '#common/json'
import { askShell } from '#common/shell'
import { decodeEntities } from '#common/text'
import type { IMMessage } from '#im/cache/messages/message'
import {
  MESSAGE_CONTENT_TYPE,
  cardOf,
  customDataOf,
  extendType,
  getMessagePlainText,
  isCard,
  isMarkdown,
} from '#im/client'
import { copyWhole } from '../writing/clipboard'
import { contentOf } from '../writing/storedViews'
import { copyPicture } from '../copyPicture'
import { readableText } from './readableText'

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
  const texts = [...document.querySelectorAll('.copy-tag')].map(block =>
    range.intersectsNode(block) ? readableText(block, range) : '',
  )
  return texts.filter(Boolean).join('\n')
}

/** Markdown as it is drawn. */
async function markdownReader() {
  const { renderMarkdown } = await import('#web/shared/markdown/renderMarkdown')
  const template = document.createElement('template')
  return (markdown: string) => {
    template.innerHTML = renderMarkdown(markdown).markup
    return readableText(template.content)
  }
}

async function wholeText(message: IMMessage): Promise<string> {
  const { data } = message
  if (data.contentType === MESSAGE_CONTENT_TYPE.AUDO) {
    return String(decodeEntities(textOf(fieldsOf(data.content).text)))
  }
  const card = cardOf(data.extend)
  const read = card?.contentZone?.some(isMarkdown) ? await markdownReader() : undefined
  const text = getMessagePlainText(data, 'copy', read)
  const whole = text || textOf(data.content)
  // Cards are written as markup. In what people write, an "&lt;" is meant as it stands.
  return card && !read ? decodeEntities(whole) : whole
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
  const views =
    extendType(message.data.extend) === 'imageTextMessage' && customDataOf(message.data.extend).views
  if (!selected && views && clicked?.dataset.text === undefined) {
    return copyWhole(contentOf(recordsOf(views)), event)
  }
  const text = selected || (clicked?.dataset.text ?? (await wholeText(message)))
  await askShell('clipboard-writeText', { text: text.trim() })
}
