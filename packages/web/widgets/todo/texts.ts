import { fieldsOf, own, readFields, textOf } from '#common/json'
import type { TodoRecord } from '#http/messageCenterRecords'

/** Texts with places for an item's own values: template → language → field. */
export type Templates = ReadonlyMap<string, unknown>

const filled = (text: string, values: unknown) => {
  const known = readFields(values)
  return text.replace(/\{\{\s*([^{}\s]+)\s*\}\}/g, (place, name: string) => textOf(own(known, name)) || place)
}

/** What a to-do says in the language; its own words where its template has none. */
export function textsOf(item: TodoRecord, templates: Templates, language: string) {
  const texts = fieldsOf(own(readFields(templates.get(item.templateId ?? '')), language))
  const read = (name: 'title' | 'content') =>
    texts[name] ? filled(textOf(texts[name]), item.i18nData) : (item[name] ?? '')
  return { title: read('title'), content: read('content') }
}
