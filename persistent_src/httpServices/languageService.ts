import { $eventbus } from '#common/eventbus'
import { clientSession } from '#common/clientSession'
import type { LanguageTable } from '#common/language'
import { bareTable, defaultLang, matchLocale } from '#common/locales'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { askShell, tellWindows } from '#common/shell'
import { saveUserSettings } from '#common/storedSettings'
import { vuexBridge } from '#common/vuexBridge'
import { type CookieReply, setAuthCookies } from './authCookies'
import { currentHooks } from './hooks'
import { insist } from './insist'
import { type ServiceError, isError } from './serviceError'

/** What the service knows of languages. */
interface LanguageRequests {
  getLangCDN: (request: { lang: string }) => Promise<{ url?: string } | ServiceError>
  getLangData: (request: {
    lang: string
    cdn?: string
  }) => Promise<{ cdn?: string; data?: Record<string, string> } | ServiceError>
  switchLanguage: (request: { lang: string }) => Promise<CookieReply | ServiceError>
}

/** The tables that come with the client. */
export interface Dictionaries {
  /** The table of a language code; nothing when none comes with the client. */
  load: (code: string) => Promise<LanguageTable | undefined>
  /** A downloaded pack as a table; what it lacks comes from the built-in one. */
  merge: (
    pack: Record<string, string>,
    code: string,
    builtin: LanguageTable,
  ) => LanguageTable | Promise<LanguageTable>
}

export interface LanguageParts {
  requests: LanguageRequests
  dictionaries: Dictionaries
  /** Gives the page's store and its records the new table. */
  apply: (table: LanguageTable) => void
  /** Loads the widgets' addresses in the new language and tells the widgets. */
  refreshWidgets: () => Promise<void>
  /** The alias of the language that was shown last, also after a restart. */
  lastAlias?: () => string | undefined
  /** Its texts, where they had to be downloaded. */
  downloaded?: () => LanguageTable | undefined
  systemLanguage?: () => string
  invoke?: typeof askShell
  tellWindows?: typeof tellWindows
}

const followsSystem = 'System'

/** Switches the language of the page, the other windows and the shell at once. */
export function createLanguageService({
  requests,
  dictionaries,
  apply,
  refreshWidgets,
  lastAlias = () => undefined,
  downloaded = () => undefined,
  systemLanguage = () => globalThis.navigator?.language || defaultLang,
  invoke = askShell,
  tellWindows: tell = tellWindows,
}: LanguageParts) {
  /** The table that is shown now, or was before this page: the shell keeps it for its menus until the client ends. */
  const lastTable = async () => {
    const table = await invoke('store-get', { key: 'language' }).catch(() => undefined)
    return (table as LanguageTable | undefined) ?? downloaded()
  }

  const lastLocale = (table?: LanguageTable) => matchLocale(table?.alias || lastAlias() || systemLanguage())

  /** Without a name: the language that was shown last, else the system's. */
  const detectLocale = async (name?: string) => (name ? matchLocale(name) : lastLocale(await lastTable()))

  /** What can be shown before anybody has signed in. Languages that were downloaded stay as they were last. */
  async function getBuiltinLanguagePack(): Promise<LanguageTable> {
    const last = await lastTable()
    const { lang } = lastLocale(last)
    const builtin = await dictionaries.load(lang)
    if (builtin) return builtin
    if (last?.alias === lang) return last
    return (await dictionaries.load(defaultLang)) ?? bareTable(defaultLang)
  }

  /** The language's table with the texts that the service has for it. Only a signed-in user gets one. */
  async function loadLanguagePack({ language }: { language?: string }): Promise<LanguageTable | undefined> {
    const user = vuexBridge.getLogonUser()
    if (!user) return undefined
    const { lang } = await detectLocale(language)
    const own = await dictionaries.load(lang)
    const builtin = own ?? (await dictionaries.load(user.defaultLocale ?? ''))
    /** A downloaded language stays as it is when the service cannot be reached. */
    const withoutPack = () => {
      const shown = vuexBridge.getLanguage()
      return !own && shown.alias === lang ? shown : (builtin ?? bareTable(lang))
    }
    const found = await requests.getLangCDN({ lang })
    const url = isError(found) ? undefined : found?.url
    if (!url) {
      logger.warn({ message: '未获取到多语资源CDN', extra: { lang } })
      return withoutPack()
    }
    const pack = await requests.getLangData({ lang, cdn: url })
    const data = isError(pack) ? undefined : pack?.data
    if (data && Object.keys(data).length) return dictionaries.merge(data, lang, builtin ?? {})
    logger.warn({ message: '多语资源不完整', extra: { cdn: url, data } })
    return withoutPack()
  }

  async function share(table: LanguageTable, locale: string) {
    const results = await Promise.allSettled([
      tell('dataSync.languages', table),
      invoke('dataSync.languages', table),
      invoke('korvane.setContext', { locale }),
    ])
    for (const result of results) {
      if (result.status === 'rejected') {
        logger.error({ message: '同步多语资源失败', extra: { error: result.reason } })
      }
    }
  }

  const changing = newestRequest()

  /** Of overlapping changes the last one holds, however long each takes. */
  async function changeLanguage(language?: string, silent = false) {
    const isWanted = changing.begin()
    const { lang } = await detectLocale(language === followsSystem ? systemLanguage() : language)
    const table = await loadLanguagePack({ language: lang })
    if (!table || !isWanted()) return
    apply(table)
    await share(table, lang)
    if (silent || !isWanted()) return
    saveUserSettings({ locale: lang })
    $eventbus.$emit('changeLanguages').$emit('reloadWebContent')
  }

  async function takeNewSession(reply: CookieReply) {
    const token = reply.vltAccessTokenVersion || reply.vltAccessToken
    if (token) {
      const change = { vlt_access_token: token }
      vuexBridge.getCommit('UPDATE_USERINFO', { userInfo: { ...vuexBridge.getLogonUser(), ...change } })
      await clientSession.setLogonUser({ ...clientSession.getUnLoginUser(), ...change })
    }
    await setAuthCookies(reply, undefined, invoke)
  }

  const switching = newestRequest()

  /**
   * The user's own choice: the service is told first, and its refusal is shown. Of several the last one holds. False when
   * the language stays as it was.
   */
  async function switchUserLanguage(code: string): Promise<boolean> {
    const isWanted = switching.begin()
    try {
      const reply = await insist(async () => (isWanted() ? requests.switchLanguage({ lang: code }) : {}))
      if (!isWanted()) return false
      if (isError(reply)) {
        currentHooks()?.toast(reply.response.message)
        return false
      }
      await takeNewSession(reply)
      await changeLanguage(code)
    } catch (error) {
      logger.error({ message: '切换语言失败', extra: { error } })
      return false
    }
    await refreshWidgets().catch(error => logger.error({ message: '刷新桌面组件语言失败', extra: { error } }))
    return true
  }

  return { detectLocale, getBuiltinLanguagePack, loadLanguagePack, changeLanguage, switchUserLanguage }
}
