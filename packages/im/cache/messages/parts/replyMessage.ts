import { fromJson, isRecord } from '#common/json'
import { cardOf, cardText } from '#im/client'
import { KWIMCache } from '../../cache'
import type { IMRoster } from '../../rosters/roster'

export interface QuotedMessage {
  id?: string
  from?: string
  replySelf?: boolean
  date?: number | string
  dateline?: number
  contentType?: number
  sessionVersion?: number
  /** JSON text, or the quoted text itself. */
  content?: string
}

type QuotedContent = { content?: unknown; [field: string]: unknown }

/** The message that another one answers. */
export class IMReplyMessage {
  id = ''
  dateline?: number | string
  contentType?: number
  /** Nobody when the user quoted a message of their own. */
  from?: IMRoster
  content: QuotedContent = {}

  constructor(update?: QuotedMessage) {
    if (update) this.build(update)
  }

  build({ id, date, dateline, contentType, from, replySelf, content }: QuotedMessage): void {
    this.id ||= id ?? ''
    this.dateline = dateline || date || this.dateline
    this.contentType = contentType || this.contentType
    if (replySelf === true) this.from = undefined
    else if (from) this.from = KWIMCache.getRosterManager().updateCache({ id: from })
    this.content = quotedContent(content)
  }
}

function quotedContent(text = ''): QuotedContent {
  const quoted = fromJson(text)
  if (typeof quoted === 'string') return { content: quoted }
  if (!isRecord(quoted)) return { content: quoted === null ? '' : text }
  if (quoted.content) return { content: quoted.content }
  if (quoted.extend) return quotedCard(quoted)
  return { content: 'content' in quoted ? '' : text }
}

function quotedCard(quoted: QuotedContent): QuotedContent {
  const card = cardOf(quoted.extend)
  if (!card) return quoted
  const text = cardText(card)
  if (text.trim()) return { content: text }
  return card.contentZone ? { content: '' } : quoted
}
