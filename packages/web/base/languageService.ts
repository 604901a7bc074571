import { bareTable } from '#common/locales'
import { bridge } from '#common/shell'
import { serviceApi } from '#http'
import { createLanguageService } from '#http/languageService'
import { useCommonStore } from './store/common'
import { useTenantStore } from './store/tenant'

/** The page's language: which one it is, and how to change it. */
export const languageService = createLanguageService({
  requests: serviceApi.lang,
  // Packs name their texts by identifiers. Until the client has tables that know them, source texts show.
  dictionaries: {
    load: async () => undefined,
    merge: (_pack, code, builtin) => ({ ...builtin, ...bareTable(code) }),
  },
  apply: table => useCommonStore().update_language(table),
  async refreshWidgets() {
    const templates = await useTenantStore().getWidgetTemplates()
    bridge()?.send('widget.changeLanguages', templates)
  },
})
