import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { logger } from '#common/logger'
import { type NavMenu, assignRoutePaths } from '#common/navMenu'
import { askShell } from '#common/shell'
import { isError, serviceApi } from '#http'
import { withQuery } from '#http/address'
import { type WidgetTemplate, getWidgetTemplates as requestTemplates } from '#http/callbacks/index'
import { asSystemEntry, builtinMenus } from './builtinMenus'
import { useCommonStore } from './common'
import { useUserStore } from './user'

async function loadMenus(): Promise<NavMenu> {
  const reply = await serviceApi.navigation.getMenuItems()
  if (!reply || isError(reply)) return builtinMenus()
  const { tenant = [], personal = [], sys = [] } = reply
  return { tenantMenuList: tenant, personalMenuList: personal, sysMenuList: sys.map(asSystemEntry) }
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

  const updateNavmenu = (change: { navMenu: NavMenu }) => void (navMenu.value = change.navMenu)

  /** Loads the navigation's entries. There is always a usable menu. */
  async function redirectNavRoute() {
    const menus = await loadMenus()
    const { tenantMenuList, personalMenuList, sysMenuList } = menus
    assignRoutePaths([...tenantMenuList, ...personalMenuList, ...sysMenuList])
    updateNavmenu({ navMenu: menus })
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
      const [offered, saved] = await Promise.all([requestTemplates(), askShell('widget.getConfig')])
      const templates = offered.map(({ id, url }) => ({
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
    redirectNavRoute,
    update_tenantinfo: (tenants: Record<string, string>) => void (tenantInfo.value = tenants),
    setScheduleData: (data: Record<string, unknown>) => void (scheduleData.value = data),
    setWidgetTemplates,
    setWidgetEnabled,
    getWidgetTemplates,
  }
})
