import { bareTable } from '#common/locales'
import { bridge } from '#common/shell'
import { storedValues } from '#common/storage'
import { serviceApi } from '#http'
import { createLanguageService } from '#http/languageService'
import { comesWithClient, loadTable, mergeLanguagePack } from '#locales/index'
import { useCommonStore } from './store/common'
import { useTenantStore } from './store/tenant'

/** The page's language: which one it is, and how to change it. */
export const languageService = createLanguageService({
  requests: serviceApi.lang,
  dictionaries: {
    load: loadTable,
    merge: (pack, code, builtin) => mergeLanguagePack(pack, bareTable(code), builtin),
  },
  apply(table) {
    useCommonStore().update_language(table)
    storedValues.language(table.alias)
    storedValues.downloadedLanguage(comesWithClient(table.alias) ? undefined : table)
  },
  lastAlias: storedValues.language,
  downloaded: storedValues.downloadedLanguage,
  async refreshWidgets() {
    const templates = await useTenantStore().getWidgetTemplates()
    bridge()?.send('widget.changeLanguages', templates)
  },
})
