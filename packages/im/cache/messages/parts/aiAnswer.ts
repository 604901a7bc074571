import { fromJson, isRecord } from '#common/json'

export type AiAnswerUpdate = Record<string, unknown>

const fields = ['chatlogcol', 'chatlogid', 'contextid', 'text', 'answers', 'entity', 'attributes'] as const

/** The structured answer of the built-in assistant. */
export class IMAiAnswer {
  id = ''
  chatlogcol?: unknown
  chatlogid?: unknown
  contextid?: unknown
  /** A record, or plain text. */
  text?: unknown
  answers?: { text?: string }[]
  entity?: unknown
  attributes?: unknown

  constructor(update?: AiAnswerUpdate) {
    if (update) this.build(update)
  }

  build({ id, ...update }: AiAnswerUpdate): void {
    this.id ||= String(id ?? '')
    for (const field of fields) if (update[field]) Object.assign(this, { [field]: update[field] })
    const text = typeof this.text === 'string' ? fromJson(this.text) : undefined
    if (isRecord(text)) this.text = text
  }
}
