import { type Fields, fieldsOf, own, readFields, recordsOf, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'

/** The record beside a text: its kind, and what belongs to it. On the wire both are JSON text. */
export const extendType = (extend: unknown): string => textOf(readFields(extend).extend_type)
export const customDataOf = (extend: unknown): Fields => readFields(readFields(extend).customData)

/** A text in the page's language, where the sender knew it. */
export const translated = (texts: unknown, otherwise: unknown): string =>
  textOf(readFields(texts)[vuexBridge.getLanguage().alias || 'zh-CN']) || textOf(otherwise)

/** A part of a card: words, a link, a chart. `multiData` has several of them. The rest of what it says lies in `fields`. */
export interface CardView {
  type: string
  data: Fields
  multiData: Fields[]
  fields: Fields
}

/** What robots, applications and assistants send. What is not named here lies in `fields`. */
export interface Card {
  /** Nothing when the card has no parts at all. */
  contentZone?: CardView[]
  digestText: string
  digestI18n: unknown
  /** For those who copy or answer it. */
  copyText: string
  replyText: string
  /** What may be done with it; nothing where the card does not say. */
  isAllowForward?: boolean
  isAllowCopy?: boolean
  isAllowReply?: boolean
  isAllowLaterDeal?: boolean
  isAllowRevoke?: boolean
  isAllowGroupOwnerRevoke?: boolean
  fields: Fields
}

const flag = (value: unknown, ...absent: unknown[]) =>
  value === undefined || absent.includes(value) ? undefined : Boolean(value)

const viewOf = (fields: Fields): CardView => ({
  type: textOf(fields.type),
  data: readFields(fields.data),
  multiData: recordsOf(fields.multiData),
  fields,
})

export const isCard = (extend: unknown): boolean =>
  ['robotMessage', 'universalMessage'].includes(extendType(extend))

/** Whether a card, or what stands for one, has anything to show. A broken one leaves the text beside it. */
export function hasCard(extend: unknown): boolean {
  const { id, titleZone, contentZone, bottomZone } = customDataOf(extend)
  if (!isCard(extend)) return Boolean(id)
  const zones = [contentZone, readFields(titleZone), readFields(bottomZone)]
  return zones.some(zone => typeof zone === 'object' && zone && Object.keys(zone).length)
}

/** The card that lies beside a text; nothing for other messages. */
export function cardOf(extend: unknown): Card | undefined {
  if (!isCard(extend)) return
  const fields = customDataOf(extend)
  const { contentZone, digestI18n } = fields
  return {
    contentZone: Array.isArray(contentZone) ? contentZone.map(view => viewOf(fieldsOf(view))) : undefined,
    digestText: textOf(fields.digestText),
    digestI18n,
    copyText: textOf(fields.copyText),
    replyText: textOf(fields.replyText),
    isAllowForward: flag(fields.isAllowForward),
    isAllowCopy: flag(fields.isAllowCopy),
    isAllowReply: flag(fields.isAllowReply),
    isAllowLaterDeal: flag(fields.isAllowLaterDeal),
    isAllowRevoke: flag(fields.isAllowRevoke, null),
    isAllowGroupOwnerRevoke: flag(fields.isAllowGroupOwnerRevoke, null, ''),
    fields,
  }
}

/** What each kind of view says in words: the text, and its translations. */
const words: Record<string, (view: CardView) => [text: unknown, i18n: unknown][]> = {
  textView: ({ data }) => [[data.text, data.i18n]],
  linkView: ({ data }) => [[data.showText, data.i18n]],
  multiLinkView: ({ multiData }) => multiData.map(({ showText, i18n }) => [showText, i18n]),
}
const linesOf = (view: CardView): string[] =>
  (own(words, view.type)?.(view) ?? []).map(([text, i18n]) => translated(i18n, text))

/** What a card says in the page's language: its digest, else its lines. */
export function cardText(card: Card): string {
  const lines = () => (card.contentZone ?? []).flatMap(linesOf).map(line => `${line}\n`)
  return translated(card.digestI18n, card.digestText) || lines().join('')
}

/** The same, and never empty: without words of its own a card says what stands beside it. */
export function cardLine(extend: unknown, content: unknown): string {
  const card = cardOf(extend)
  const text = card ? cardText(card) : ''
  return text.replaceAll('\n', '') ? text : textOf(content) || '发来一条消息'
}

/** What agents write comes in views of its own, or in texts that say so. */
export const isMarkdown = ({ type, data }: Pick<CardView, 'type' | 'data'>): boolean =>
  type === 'markdownView' || (type === 'textView' && data.type === 1)

const longestQuote = 2000

/** Markdown without the signs that make words bold, links or headings: enough for a line or two. */
const withoutMarks = (markdown: string) =>
  markdown
    .slice(0, longestQuote)
    .replace(
      /<[^<>]*>|^[^\S\n]*`{3}.*$|^(?:[-*_|:]|[^\S\n])+$|^\s{0,3}(?:#{1,6}|>|[-*+])\s+|\*\*|__|~~|`/gm,
      '',
    )
    .replace(/!?\[([^[\]]*)\]\([^()]*\)/g, '$1')
    .replace(/\n{2,}/g, '\n')
    .trim()

/** A message as plain text, to copy it or to quote it in an answer. `read` says what Markdown looks like. */
export function getMessagePlainText(
  { content, extend }: { content?: unknown; extend?: unknown },
  mode: 'copy' | 'reply',
  read = withoutMarks,
): string {
  const card = cardOf(extend)
  if (!card) return textOf(content)
  const chosen = mode === 'copy' ? card.copyText : card.replyText
  if (chosen || !card.contentZone) return chosen || textOf(content)
  const lines = card.contentZone.flatMap(view => {
    const { i18n, text } = view.data
    return isMarkdown(view) ? read(translated(i18n, text)) : linesOf(view)
  })
  return lines.join('\n')
}

/** The texts between the pictures of an image-text message; nothing for other messages. */
export function getImageTextPlainText({ extend }: { extend?: unknown }): string | undefined {
  if (extendType(extend) !== 'imageTextMessage') return
  return recordsOf(customDataOf(extend).views)
    .filter(view => view.type === 'textView')
    .map(view => textOf(readFields(view.data).text))
    .join('\n')
}
