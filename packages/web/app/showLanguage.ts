import { defaultLang, matchLocale } from '#common/locales'
import { storedValues } from '#common/storage'
import { languageService, useCommonStore } from '#web/base'

/**
 * Before the first picture, so that no other language shows up first. The texts of the code are there without it, and
 * whoever reads them does not wait.
 */
export async function showLanguage() {
  const { lang } = matchLocale(storedValues.language() || navigator.language)
  if (lang === defaultLang) return
  useCommonStore().update_language(await languageService.getBuiltinLanguagePack())
}
