import type { ApiDomains, AppDomains, LanguageTable } from '#constant/records'
import { pageEnvironment } from './environment'
import { logger } from './logger'

/** Plain keys of the page's local storage; the values are JSON. An empty value removes its key. */
export class PageStorage {
  readonly #store: Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'>

  constructor(store: Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'>) {
    this.#store = store
  }

  /** A text that is no JSON comes back as it is. */
  get<Value = unknown>(key: string): Value | undefined
  get<Value = unknown>(key: string, fallback: Value): Value
  get(key: string, fallback?: unknown) {
    const text = this.#try('get', key, () => this.#store.getItem(key))
    if (!text) return fallback
    try {
      return JSON.parse(text) || fallback
    } catch {
      return text
    }
  }

  set(key: string, value: unknown) {
    if (!value) return this.remove(key)
    this.#try('set', key, () => this.#store.setItem(key, JSON.stringify(value)))
  }

  remove(key: string) {
    this.#try('remove', key, () => this.#store.removeItem(key))
  }

  clear() {
    this.#try('clear', '', () => this.#store.clear())
  }

  /** A full or blocked storage must not stop the page. */
  #try<Result>(operation: string, key: string, run: () => Result) {
    try {
      return run()
    } catch (error) {
      logger.error({ message: '页面存储读写失败', extra: { operation, key, error } })
      return undefined
    }
  }
}

/** Stands in where a page or a test has no storage of its own. */
export function memoryStore() {
  const values = new Map<string, string>()
  return {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => void values.set(key, value),
    removeItem: (key: string) => void values.delete(key),
    clear: () => values.clear(),
  }
}

export const storage = new PageStorage(typeof window === 'undefined' ? memoryStore() : window.localStorage)
export { storage as keyedStorage }

const prefixes = {
  base: 'base_',
  user: 'user_',
  appcenter: 'appcenter_',
  wps: 'wps_',
  groupapp: 'groupapp_',
  left_nav: 'left_nav_',
  recent_use: 'recent_use_',
  group: 'group_',
}
export type StorageKeyType = keyof typeof prefixes

/** Outside production each stage has its own keys. */
export function storageKey(type: StorageKeyType, name: string, stage = pageEnvironment().KORVANE_STAGE) {
  const suffix = stage && stage !== 'production' ? `_${stage}` : ''
  return prefixes[type] + name + suffix
}

/** With an argument the value is stored, without one the stored value is read. */
function stored<Value>(type: StorageKeyType, name: string) {
  return (...value: [] | [Value | undefined]): Value | undefined => {
    const key = storageKey(type, name)
    if (value.length === 0) return storage.get<Value>(key)
    storage.set(key, value[0])
    return value[0]
  }
}

export interface LoginBanner {
  loginBanner?: unknown
  logoBanner?: { icon: string; title: string }
}

export interface ClientInfo {
  mac: string
  hostname: string
  osversion: string
  osname: string
}

export const storedValues = {
  loginBanner: stored<LoginBanner>('base', 'login_banner'),
  /** Whose addresses the next two are. */
  server: stored<string>('base', 'server'),
  apiDomains: stored<ApiDomains>('base', 'api_domains'),
  appDomains: stored<AppDomains>('base', 'app_domains'),
  clientInfo: stored<ClientInfo>('base', 'client_info'),
  /** The alias of the language that was shown last. */
  language: stored<string>('base', 'language'),
  /** Its texts, where they do not come with the client. */
  downloadedLanguage: stored<LanguageTable>('base', 'language_pack'),
  /** What the tenant wanted the last time. */
  avatarColorMode: stored<number>('base', 'avatar_color_mode'),
  watermark: stored<{ tenantId?: string; look: object }>('base', 'watermark'),
  /** By member: each has a database of groups. */
  groupInfoUpdateTime: stored<Record<string, number>>('group', 'info_update_time'),
  executiveInfo: stored<string>('user', 'executive_info'),
}

/** Keys without prefix and suffix. Whoever needs a new one adds it here, so that none is taken twice. */
export const storageKeys = {
  logonUser: 'ZEQ_USER_INFO',
  rememberedAccounts: 'AVATAR_INFO',
  userSettings: 'SYSTEM_SETTINGS',
  deviceSettings: 'SYSTEM_SETTING',
  tenantBySpace: 'QZ_TID',
  pendantUpdateTime: 'PORTRAIT_PENDANT_UPDATE_TIME',
  conversationCategories: 'BTM_LIST_DATA',
  previewTypes: 'WPS_PREVIEW_TYPE',
  editRight: 'WPS_AUTHOR',
  /** Taken, though nothing is kept there. */
  reminders: 'REMINDTASKS',
  groupLimits: 'groupUserCountConfig',
  applications: 'ZEQ_APPLICATIONS',
  webDownloads: 'WorkReportFileDownload',
  /** Of all members of the computer, until each got his own. */
  sharedDownloads: 'korvane:browser:downloads',
  editorStart: 'init_data',
} as const

/** Keys that end in an id: these texts, then the id. */
export const storageKeyStarts = {
  browserDownloads: 'korvane:browser:downloads:',
  cardsFolded: 'GROUP_STICK_FOLD_',
  announcementClosed: 'Announcements_Close_',
  closedAnnouncementTime: 'Announcements_Close_Time_',
  announcementDrafts: 'Announcements_Draft_',
  recentSearches: 'Search_Record_',
  usedApplications: 'Used_Record_',
  navigation: 'NAV_MENU_',
  copilots: 'COPILOT_LIST_',
  noCommonTenant: 'noCommonTenantRosterId_',
  imCache: 'TQE_',
  /** Of the expression panel; the tenancy of the message service follows. */
  expressions: 'TQE_EXPRESSION_CONTENT',
  expressionTabs: 'TQE_EXPRESSION_TAB',
  recentEmoji: 'Recent_Use_Emoji_',
  trackerToken: 'JIRA_APP_2024_',
  lightApps: 'LIGHT_APP__',
  defaultBanners: 'APPLICATION_CENTER_DEFAULT_ADS_',
  moreLoadedOnce: 'IS_LOADED_MORE_ONE_',
  noMoreTip: 'IS_NO_MORE_TIP_',
  newApplicationGuide: 'IS_NEWAPP_GUIDE_MORE_ONE_',
} as const

export const QZ_TID = storageKeys.tenantBySpace
