import { KWIMCache } from '../../cache'
import type { IMMsgTemplate } from '../../templates/msgTemplate'
import { formatPattern } from './datePattern'

export interface I18nUpdate {
  id?: string
  templateId?: string
  /** What fills the template; without one, the texts by language. */
  data?: Record<string, unknown>
}

type Texts = Record<string, string>
type Values = Record<string, unknown>

interface Field {
  name: string
  text: string
}

/** The texts of a template message or of a card, by language. They are made once. */
export class IMI18n {
  id = ''
  template?: IMMsgTemplate
  data?: Record<string, Texts>
  /** Labels and values in their order, by language. */
  kv?: Record<string, Texts[]>

  constructor(update?: I18nUpdate) {
    if (update) this.build(update)
  }

  build({ id, templateId, data }: I18nUpdate): void {
    this.id ||= id ?? ''
    if (this.data || !data) return
    if (!templateId) {
      this.data = data as Record<string, Texts>
      return
    }
    this.template = KWIMCache.getMsgTplManager().get(templateId)
    if (this.template) this.fill(this.template, data)
  }

  private fill({ content = {}, type }: IMMsgTemplate, values: Values): void {
    const hasLabels = type.toLowerCase() === 'kv'
    const languages = Object.entries(content).map(([language, template]) => {
      const fields = Object.entries(template).map(([name, text]) => ({
        name,
        text: filled(text, values, language),
      }))
      return { language, fields }
    })
    const isText = ({ name }: Field) => !positionIn(name, 'value') && !(hasLabels && positionIn(name, 'key'))
    const textsOf = (fields: Field[]) =>
      Object.fromEntries(fields.filter(isText).map(({ name, text }) => [name, text]))

    this.data = Object.fromEntries(languages.map(({ language, fields }) => [language, textsOf(fields)]))
    if (!hasLabels) return
    this.kv = Object.fromEntries(languages.map(({ language, fields }) => [language, labelsOf(fields)]))
  }
}

/** N of the fields "key_N" and "value_N": the Nth label and its value. */
const positionIn = (name: string, kind: 'key' | 'value') =>
  new RegExp(`^${kind}_(\\d+)$`, 'i').exec(name)?.[1]

function labelsOf(fields: Field[]): Texts[] {
  const values = new Map(fields.map(({ name, text }) => [positionIn(name, 'value'), text]))
  return fields
    .flatMap(({ name, text }) => {
      const position = positionIn(name, 'key')
      return position ? [{ position, pair: { [text]: values.get(position) ?? '' } }] : []
    })
    .sort((one, other) => Number(one.position) - Number(other.position))
    .map(({ pair }) => pair)
}

/** Fills "{{name}}", and "{{name##date##yyyy-MM-dd}}" with a time in milliseconds. */
const filled = (text: string, values: Values, language: string): string =>
  text.replace(/\{\{(.*?)\}\}/g, (_, name: string) => {
    const value = Object.hasOwn(values, name) ? (values[name] ?? '') : ''
    const pattern = /^\w+##date##([GyMdHhmsSEDFwWakKz \-:']+)$/.exec(name)?.[1]
    if (!pattern) return String(value)
    const time = Number.parseInt(String(value), 10)
    return Number.isNaN(time) ? '' : formatPattern(new Date(time), pattern, language)
  })
