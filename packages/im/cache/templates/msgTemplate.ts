import { fieldsOf, flagIn, numberIn, readFields, textIn, textOf } from '#common/json'
import type { TemplateUpdate } from '../types'

type Texts = Record<string, Record<string, string>>

const texts = ['name', 'type', 'origin', 'category'] as const

/** The service gives the texts as a record, the local table as its JSON text. */
function readTexts(template: unknown): Texts {
  const languages = Object.entries(readFields(template)).map(([language, fields]) => {
    const pairs = Object.entries(fieldsOf(fields)).map(([name, text]) => [name, textOf(text)])
    return [language, Object.fromEntries(pairs)]
  })
  return Object.fromEntries(languages) as Texts
}

/** What translates a message or a to-do: texts with placeholders, by language and field. */
export class IMMsgTemplate {
  id = ''
  content?: Texts
  name = ''
  enable = false
  /** "kv": fields become pairs of label and value. */
  type = ''
  origin = ''
  category = ''
  ctime = 0
  utime = 0

  build(update: TemplateUpdate): void {
    this.id ||= update.id ?? ''
    if (update.template) this.content = readTexts(update.template)
    for (const name of texts) this[name] = textIn(update[name]) ?? this[name]
    this.enable = flagIn(update.enable) ?? this.enable
    this.ctime = numberIn(update.ctime) ?? this.ctime
    this.utime = numberIn(update.utime) ?? this.utime
  }
}

/** The template of a tab of notifications. */
export class IMNotifyTemplate extends IMMsgTemplate {
  tabType = ''
  icon = ''

  override build(update: TemplateUpdate): void {
    super.build(update)
    this.tabType = textIn(update.tabType) ?? this.tabType
    this.icon = textIn(update.icon) ?? this.icon
  }
}
