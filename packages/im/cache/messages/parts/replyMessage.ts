import { fromJson, isRecord, textOf } from '#common/json'
import { cardOf, cardText, getMessagePlainText, isCard } from '#im/client'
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
  writerId = ''
  content: QuotedContent = {}
  /** What the quoting message says of it, is looked up: "said" as it was, or "missing". */
  state: 'claimed' | 'asked' | 'said' | 'missing' = 'claimed'

  constructor(update?: QuotedMessage) {
    if (update) this.build(update)
  }

  build({ id, date, dateline, contentType, from, replySelf, content }: QuotedMessage): void {
    this.id ||= id ?? ''
    this.dateline = dateline || date || this.dateline
    this.contentType = contentType || this.contentType
    this.writerId = from || this.writerId
    if (replySelf === true) this.from = undefined
    else if (from) this.from = KWIMCache.getRosterManager().updateCache({ id: from })
    this.content = quotedContent(content)
  }
}

function quotedContent(text = ''): QuotedContent {
  const quoted = fromJson(text)
  if (typeof quoted === 'string') return { content: quoted }
  if (!isRecord(quoted)) return { content: quoted === null ? '' : text }
  if (isCard(quoted.extend)) return quotedCard(quoted)
  if (quoted.content) return { content: quoted.content }
  if (quoted.extend) return quoted
  return { content: 'content' in quoted ? '' : text }
}

/** The words that stood above the composer, too. What lies beside a card says only that there is one. */
function quotedCard({ extend, content }: QuotedContent): QuotedContent {
  const card = cardOf(extend)
  const digest = card ? cardText(card) : ''
  const texts = [getMessagePlainText({ extend }, 'reply'), digest, textOf(content)]
  return { content: texts.find(text => text.trim()) ?? '' }
}
