import { type Fields, fieldsOf, readFields, recordsOf, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'

/**
 * What a card says, in the page's language where it knows it: its digest, else its lines. `customData` is a record or
 * JSON text, and so are its translations.
 */
export function cardText(customData: unknown): string {
  const language = vuexBridge.getLanguage().alias || 'zh-CN'
  const translated = (texts: unknown, otherwise: unknown) =>
    textOf(readFields(texts)[language]) || textOf(otherwise)
  const lines: Record<string, (view: Fields) => string[]> = {
    textView: ({ data }) => [translated(fieldsOf(data).i18n, fieldsOf(data).text)],
    linkView: ({ data }) => [translated(fieldsOf(data).i18n, fieldsOf(data).showText)],
    multiLinkView: ({ multiData }) =>
      recordsOf(multiData).map(({ i18n, showText }) => translated(i18n, showText)),
  }
  const { digestI18n, digestText, contentZone } = readFields(customData)
  const digest = translated(digestI18n, digestText)
  if (digest) return digest
  const views = recordsOf(contentZone).flatMap(view => lines[textOf(view.type)]?.(view) ?? [])
  return views.map(line => `${line}\n`).join('')
}
