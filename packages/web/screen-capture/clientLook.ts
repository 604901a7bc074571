import type { LanguageTable } from '#common/language'
import { textOf } from '#common/json'
import { askShell, bridge } from '#common/shell'
import { storedSettingsOf } from '#common/storedSettings'
import { emptyStore, vuexBridge } from '#common/vuexBridge'

/** Language and accent may have changed since the page was made, and it has no store that would follow them. */
export async function wearClientLook() {
  const [language, user] = await Promise.all([
    askShell('store-get', { key: 'language' }),
    bridge()?.context.getUserInfo(),
  ])
  vuexBridge.connect({ ...emptyStore, language: (language ?? {}) as LanguageTable })
  const { theme } = storedSettingsOf(textOf(user?.member_id))
  document.documentElement.style.setProperty('--plet-color-primary', theme?.primaryColor ?? '')
}
