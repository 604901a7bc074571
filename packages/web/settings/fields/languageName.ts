const scripts: Record<string, string> = { zh_CN: 'zh-Hans', zh_TW: 'zh-Hant' }

/** What a language is called by those who speak it: "English" for "en_US". */
export function ownNameOf(code: string): string {
  const tag = scripts[code] ?? code.split('_')[0]!
  try {
    return new Intl.DisplayNames([tag], { type: 'language' }).of(tag) ?? code
  } catch {
    // packs of the service may have codes of their own
    return code
  }
}
