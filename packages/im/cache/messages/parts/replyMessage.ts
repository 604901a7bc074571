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

/** The message that another one answers. */
export class IMReplyMessage {
  id = ''
  dateline?: number | string
  contentType?: number
  /** Nobody when the user quoted a message of their own. */
  from?: IMRoster
  content: { content?: unknown; [field: string]: unknown } = {}

  constructor(update?: QuotedMessage) {
    if (update) this.build(update)
  }

  build({ id, date, dateline, contentType }: QuotedMessage): void {
    Object.assign(this, { id, dateline: dateline || date, contentType })
  }
}
