import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { logger } from '#common/logger'
import { type NavMenu, type NavMenuItem, assignRoutePaths } from '#common/navMenu'
import { newestRequest } from '#common/newestRequest'
import { askShell } from '#common/shell'
import { storage, storageKeyStarts } from '#common/storage'
import { untilDone } from '#http/untilAnswered'
import { type ServiceError, isError, serviceApi } from '#http'
import { withQuery } from '#http/address'
import { type WidgetTemplate, getWidgetTemplates as requestTemplates } from '#http/callbacks/index'
import { asSystemEntry, builtinMenus } from './builtinMenus'
import { useCommonStore } from './common'
import { useUserStore } from './user'

/** The service writes some of them as numbers. */
const withTextCodes = (entries?: NavMenuItem[] | null) =>
  (entries ?? []).map(entry => ({ ...entry, serviceCode: String(entry.serviceCode ?? '') }))

async function loadMenus(): Promise<NavMenu | ServiceError | undefined> {
  const reply = await serviceApi.navigation.getMenuItems()
  if (isError(reply)) return reply
  if (!reply) return undefined
  const menus: NavMenu = {
    tenantMenuList: withTextCodes(reply.tenant),
    personalMenuList: withTextCodes(reply.personal),
    sysMenuList: withTextCodes(reply.sys).map(asSystemEntry),
  }
  // nobody could reach anything with it
  if (!menus.tenantMenuList.length) return undefined
  assignRoutePaths(Object.values(menus).flat())
  return menus
}

/** What belongs to the tenants of the user's spaces. */
export const useTenantStore = defineStore('tenant', () => {
  const user = useUserStore()
  const common = useCommonStore()
  const navMenu = ref<NavMenu>({ tenantMenuList: [], personalMenuList: [], sysMenuList: [] })
  /** Space id → tenant id. */
  const tenantInfo = ref<Record<string, string>>({})
  /** What the schedule page is to open next. */
  const scheduleData = ref<Record<string, unknown>>({})
  const widgetTemplates = ref<WidgetTemplate[]>([])

  /** Of the current space without an id; '' for a space that is not the user's. */
  const getTenantId = (spaceId?: string | number) =>
    spaceId ? (tenantInfo.value[spaceId] ?? '') : (user.userInfo.tenant_id ?? '')

  /** Of overlapping loads the last one holds: the space or the language has changed. */
  const loading = newestRequest()

  const updateNavmenu = (change: { navMenu: NavMenu }) => void (navMenu.value = change.navMenu)

  const menuKey = () => {
    const { qz_id: space, member_id: member } = user.userInfo
    return member ? `${storageKeyStarts.navigation}${space}_${member}` : undefined
  }

  /** Shows the navigation's entries of the last time, unless there are others already. */
  function showKnownMenus(): NavMenu | undefined {
    const key = menuKey()
    const stored = key ? storage.get<NavMenu>(key) : undefined
    const known = stored?.tenantMenuList.length ? stored : undefined
    if (known && !navMenu.value.tenantMenuList.length) updateNavmenu({ navMenu: known })
    return known
  }

  function takeMenus(menus: NavMenu, key = menuKey()) {
    if (key) storage.set(key, menus)
    updateNavmenu({ navMenu: menus })
  }

  const loadLater = (isWanted: () => boolean) =>
    untilDone(
      async () => {
        const menus = await loadMenus()
        if (isError(menus)) return menus
        if (menus && isWanted()) takeMenus(menus)
        return true
      },
      { event: '导航', isWanted },
    )

  /**
   * Loads the navigation's entries. Those of the last time show until the service has answered; a space that the user
   * enters for the first time has the client's own then.
   */
  async function redirectNavRoute() {
    const isWanted = loading.begin()
    const [key, known] = [menuKey(), showKnownMenus()]
    const answer = await loadMenus()
    const loaded = isError(answer) ? undefined : answer
    const menus = loaded ?? known ?? builtinMenus()
    // a late answer for the space that was left is still its newest one
    if (loaded && key && (isWanted() || key !== menuKey())) storage.set(key, loaded)
    if (isWanted()) updateNavmenu({ navMenu: menus })
    if (isError(answer)) loadLater(isWanted)
    return menus
  }

  /** Adds the templates that are not known yet. */
  function setWidgetTemplates(templates: WidgetTemplate[]) {
    const known = new Set(widgetTemplates.value.map(({ id }) => id))
    widgetTemplates.value.push(...templates.filter(({ id }) => !known.has(id)))
  }

  function setWidgetEnabled({ id, enabled }: Pick<WidgetTemplate, 'id' | 'enabled'>) {
    const template = widgetTemplates.value.find(one => one.id === id)
    if (template) template.enabled = enabled
  }

  /** The widgets that the service offers, in the page's language, with the user's choice. */
  async function getWidgetTemplates(): Promise<WidgetTemplate[]> {
    try {
      const offered = await requestTemplates()
      // asked last: the user may have put one on his desktop meanwhile
      const saved = await askShell('widget.getConfig')
      const usable = offered.filter(({ url }) => url)
      const templates = usable.map(({ id, url }) => ({
        id,
        url: withQuery(url, { locale: common.language.alias, t: Date.now() }),
        enabled: saved.find(entry => entry.id === id)?.enabled ?? false,
      }))
      const others = widgetTemplates.value.filter(({ id }) => !templates.some(one => one.id === id))
      widgetTemplates.value = [...others, ...templates]
      return templates
    } catch (error) {
      logger.error({ message: '获取桌面组件模板失败', extra: { error } })
      return []
    }
  }

  return {
    navMenu,
    tenantInfo,
    scheduleData,
    widgetTemplates,
    getNavMenu: computed(() => navMenu.value),
    getTenantId,
    updateNavmenu,
    showKnownMenus,
    redirectNavRoute,
    update_tenantinfo: (tenants: Record<string, string>) => void (tenantInfo.value = tenants),
    setScheduleData: (data: Record<string, unknown>) => void (scheduleData.value = data),
    setWidgetTemplates,
    setWidgetEnabled,
    getWidgetTemplates,
  }
})
