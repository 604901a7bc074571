import { own } from '#common/json'
import { assistant } from './assistant'
import { headings } from './headings'
import { names } from './names'
import { refusals } from './refusals'
import { screens } from './screens'

/** What the company says by itself, by its text in simplified characters. */
const texts = { ...screens, ...names, ...headings, ...assistant, ...refusals }

const tables = [
  { code: 'en_US', tag: 'en', place: 0 },
  { code: 'zh_TW', tag: 'zh-TW', place: 1 },
] as const

/** What a language has in the place of the source texts, and its name in web pages. */
export function textsFor(language: string) {
  const table = tables.find(({ code }) => code === language)
  if (!table) return { tag: 'zh-CN', texts: {} as Record<string, string> }
  const entries = Object.entries(texts).map(([source, forms]) => [source, forms[table.place]])
  return { tag: table.tag, texts: Object.fromEntries(entries) as Record<string, string> }
}

const sources = new Map(Object.entries(texts).map(([source, [, traditional]]) => [traditional, source]))

/** What is known in traditional characters, as the service itself writes it. */
export const simplified = (text: string): string => sources.get(text) ?? text

/** A text in every language, as clients choose from it. */
export function inAllLanguages(source: string): Record<string, string> {
  const [english, traditional] = own(texts, source) ?? [source, source]
  return { zh_CN: source, en_US: english, zh_TW: traditional }
}
