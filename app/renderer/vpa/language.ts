import { own } from '#common/json'
import { translate } from '#common/translate'
import { jxEnv } from './environment'

export type PageLanguage = 'zhs' | 'zht' | 'en'

/** Names of languages come in many forms; one that nobody knows stays as it is. */
function normalised(name: string) {
  if (/^fr(?![a-z])/i.test(name)) return 'fr'
  if (/^ja(?![a-z])/i.test(name)) return 'jp'
  if (/CN/i.test(name) || name === 'zh') return 'zhs'
  if (/TW|HK|MO/i.test(name)) return 'zht'
  return /EN/i.test(name) || !name ? 'en' : name
}

/** Pages of the portal around a graph name theirs so. */
const portalLanguage = () => (globalThis as { lang?: { langType?: string } }).lang?.langType

/** The address may ask for a language, the panel gives its own, the browser has one. */
export const getLanguage = (): string =>
  normalised(
    new URLSearchParams(location.search).get('lang') ||
      jxEnv.language ||
      portalLanguage() ||
      navigator.language,
  )

const tags: Readonly<Record<string, string>> = { zhs: 'zh-CN', zht: 'zh-TW', fr: 'fr', jp: 'ja' }

/** As a document names its language. Where a language has no texts, the page speaks English. */
export const languageTag = () => own(tags, getLanguage()) ?? 'en'

/** Each text in the page's language. Some speak further ones. */
type Texts<Key extends string> = Record<PageLanguage, Record<Key, string>> &
  Partial<Record<'fr' | 'jp', Record<Key, string>>>

/** A screen brings its own texts; for all other languages the English ones stand in. */
export function textsOf<Key extends string>(tables: Texts<Key>): (key: Key) => string {
  return key => (own(tables, getLanguage()) ?? tables.en)[key]
}

/** The same for many texts, each by its Chinese source: the code reads as the page does. */
export function sourceTexts<Source extends string>(
  english: Record<Source, string>,
  traditional: Record<Source, string>,
  /** Of further languages what differs from English. */
  others: Readonly<Record<string, Partial<Record<Source, string>>>> = {},
) {
  const further = Object.entries(others).map(([name, texts]) => [name, { ...english, ...texts }])
  const tables: Record<string, Record<string, string> | undefined> = {
    ...Object.fromEntries(further),
    zhs: {},
    zht: traditional,
    en: english,
  }
  return (source: Source, values?: Record<string, unknown>): string =>
    translate(tables[getLanguage()] ?? english, source, values)
}

type Translations = Readonly<Record<string, Readonly<Record<string, string>>>>

/** What cards have said, by language: a text that one of them brings is there for the next one, too. */
const translations: Record<string, Record<string, string>> = {}

/** For downloaded cards, which name their texts by keys. */
export function useTranslation(resources: Translations = {}) {
  for (const [name, texts] of Object.entries(resources)) {
    translations[name] = { ...translations[name], ...texts }
  }
  const language = getLanguage()
  const tables = [resources[language], translations[language], resources.en, translations.en]
  const textOf = (key: string) => tables.find(table => table && Object.hasOwn(table, key))?.[key] ?? key
  return {
    /** "{{name}}" takes the value of that name. */
    t: (key: string, values: Readonly<Record<string, unknown>> = {}) =>
      textOf(key).replace(/{{\s*(\w+)\s*}}/g, (_, name: string) => String(values[name] ?? '')),
    i18n: { language },
  }
}
