import { type LanguageTable, translate } from './translate'
import { type UserInfo } from './userInfo'
import { type UserSetting } from './userSetting'

export interface NavMenu {
  tenantMenuList?: unknown[]
  personalMenuList?: unknown[]
  sysMenuList?: unknown[]
}

/** What plain modules read of the page's store. The page's entry connects the real one. */
export interface BridgedStore {
  userInfo: UserInfo
  userSetting: UserSetting
  /** Space id → tenant id. */
  tenantInfo: Record<string, string>
  language: LanguageTable
  navMenu: NavMenu
  pendantInfo: Record<string, unknown>
  commit: (mutation: string, payload?: unknown) => void
}

const empty: BridgedStore = {
  userInfo: {},
  userSetting: {},
  tenantInfo: {},
  language: {},
  navMenu: {},
  pendantInfo: {},
  commit: () => {},
}

let store = empty

const getTenantIdBySpaceId = (spaceId: string | number) =>
  Object.hasOwn(store.tenantInfo, spaceId) ? (store.tenantInfo[spaceId] ?? '') : ''

/** The page's store for modules that know no component. Before it is connected everything is empty. */
export const vuexBridge = {
  connect(connected: BridgedStore = empty) {
    store = connected
  },
  getLogonUser: (): UserInfo | undefined => (store.userInfo.member_id ? store.userInfo : undefined),
  getTenantId: () => store.userInfo.tenant_id,
  getTenantIdBySpaceId,
  getTenantIdOfSpace: getTenantIdBySpaceId,
  /** The tenants of all the user's spaces, the current one first. */
  getTenantIds: () =>
    [...new Set([store.userInfo.tenant_id ?? '', ...Object.values(store.tenantInfo)])].filter(Boolean),
  getQzIdByTenantId: (tenantId: string) =>
    Object.keys(store.tenantInfo).find(space => store.tenantInfo[space] === tenantId),
  getLanguage: () => store.language,
  getLang: (text: string, parameters?: Record<string, unknown>) =>
    translate(store.language, text, parameters),
  getNavMenu: (): NavMenu => store.navMenu,
  getLogonUserSettings: () => store.userSetting,
  getPendant: () => store.pendantInfo,
  getCommit: (mutation: string, payload?: unknown) => store.commit(mutation, payload),
}

export { vuexBridge as storeBridge }
