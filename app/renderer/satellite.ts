import { createPinia } from 'pinia'
import { type Component, type Plugin, createApp, watch } from 'vue'
import { type LanguageTable, lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell, bridge, hearShell } from '#common/shell'
import { storageKeys } from '#common/storage'
import type { UserInfo } from '#common/userInfo'
import { storedSettingsOf } from '#common/storedSettings'
import { init } from '#http'
import { mergeApiDomains } from '#http/domains'
import {
  Toast,
  connectStore,
  followEscape,
  followSavedTheme,
  initZoomFactor,
  kit,
  useCommonStore,
  useUserStore,
} from '#web/base'

interface SatelliteOptions {
  /** What else the page uses, such as a router of its own. */
  plugins?: Plugin[]
  /** The page takes the client's zoom; a window that the user cannot resize grows with it. */
  zoom?: { width: number; height: number }
  onTokenExpired?: () => void
}

/** The main window writes the settings; all windows read the same ones. */
function followUserSettings() {
  const user = useUserStore()
  const read = () => user.update_user_setting(storedSettingsOf(user.userInfo.member_id))
  read()
  addEventListener('storage', ({ key }) => key === storageKeys.userSettings && read())
}

/** Who is signed in, where the service is and which language the client speaks: the shell and the main window know. */
async function followClient() {
  const context = bridge()?.context
  if (!context) return
  hearShell({
    'dataSync.apiDomains': mergeApiDomains,
    'dataSync.languages': useCommonStore().update_language,
  })
  const [{ userInfo, apiDomains }, language] = await Promise.all([
    context.getContextData(),
    askShell('store-get', { key: 'language' }),
  ])
  mergeApiDomains(apiDomains)
  useUserStore().update_userinfo({ userInfo: (userInfo ?? {}) as UserInfo })
  if (language) useCommonStore().update_language(language as LanguageTable)
}

/** The window is called as its document, in the user's language. Pages that name themselves keep their names. */
function followTitle() {
  const source = document.title
  let given = source
  const common = useCommonStore()
  watch(
    () => common.language,
    () => {
      if (document.title === given) document.title = given = lang(source)
    },
    { immediate: true },
  )
}

/** Starts the page of a window beside the main one. */
export async function startSatellite(
  root: Component,
  { plugins = [], zoom, onTokenExpired }: SatelliteOptions = {},
) {
  const app = createApp(root).use(createPinia())
  connectStore()
  init({ onTokenExpired: onTokenExpired ?? (() => {}), toast: Toast })
  await followClient().catch((error: unknown) =>
    logger.error({ message: '读取客户端状态失败', extra: { error } }),
  )
  followTitle()
  followUserSettings()
  followSavedTheme()
  followEscape()
  if (zoom) void initZoomFactor(zoom)
  app.use(kit)
  for (const plugin of plugins) app.use(plugin)
  app.mount('#app')
}
