export type AiAnswerUpdate = Record<string, unknown>

/** The structured answer of the built-in assistant. */
export class IMAiAnswer {
  id = ''
  chatlogcol?: unknown
  chatlogid?: unknown
  contextid?: unknown
  text?: unknown
  answers?: { text?: string }[]
  entity?: unknown
  attributes?: unknown

  constructor(update?: AiAnswerUpdate) {
    if (update) this.build(update)
  }

  build(update: AiAnswerUpdate): void {
    Object.assign(this, update)
  }
}
