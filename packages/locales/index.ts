import type { LanguageTable } from '#constant/records'

/** The languages that come with the client. Each is loaded when it is first shown. */
const tables: Record<string, () => Promise<{ default: LanguageTable }>> = {
  zh_CN: () => import('./zh_CN'),
  zh_TW: () => import('./zh_TW'),
  en_US: () => import('./en_US'),
}

export const comesWithClient = (code = ''): boolean => Object.hasOwn(tables, code)

/** The table of a language code; nothing when none comes with the client. */
export const loadTable = async (code: string): Promise<LanguageTable | undefined> =>
  comesWithClient(code) ? (await tables[code]!()).default : undefined

/** A downloaded pack as a table: its texts by their sources, and the built-in ones where it has none. */
export async function mergeLanguagePack(
  pack: Record<string, string>,
  names: LanguageTable,
  builtin: LanguageTable,
): Promise<LanguageTable> {
  const { default: identifiers } = await import('./langResourceUidMap')
  const texts = Object.entries(identifiers).flatMap(([source, identifier]) => {
    const text = pack[identifier] || builtin[source]
    return text ? [[source, text]] : []
  })
  return { ...names, ...Object.fromEntries(texts) }
}
