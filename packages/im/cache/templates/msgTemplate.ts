import type { TemplateUpdate } from '../types'

/** What translates a message or a to-do: texts with placeholders, by language and field. */
export class IMMsgTemplate {
  id = ''
  content?: Record<string, Record<string, string>>
  name = ''
  enable = false
  /** "kv": fields become pairs of label and value. */
  type = ''
  origin = ''
  category = ''
  ctime = 0
  utime = 0

  build(update: TemplateUpdate): void {
    const { template, ...fields } = update
    Object.assign(this, fields, template && { content: template })
  }
}

/** The template of a tab of notifications. */
export class IMNotifyTemplate extends IMMsgTemplate {
  tabType = ''
  icon = ''
}
