import type { LanguageTable } from '#constant/records'

export type { LanguageTable }

const notTexts = new Set(['id', 'alias'])

/**
 * The table's text, else the source text. With parameters, every "<%=name%>" takes the value of that name.
 */
export function translate(table: LanguageTable, source: string, parameters?: Record<string, unknown>) {
  const known = !notTexts.has(source) && Object.hasOwn(table, source)
  const text = (known && table[source]) || source
  if (!parameters) return text
  const filled = text.replace(/<%=([^%]*)%>/g, (_, name: string) => {
    const key = name.trim()
    return Object.hasOwn(parameters, key) ? String(parameters[key] ?? '') : ''
  })
  return filled || text
}
