import { hearShell } from '#common/shell'
import { onScopeDispose } from 'vue'
import type { Router } from 'vue-router'
import { RoutePath, ServiceCode, isAiNavServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { type NavMenuItem, serviceOf } from '#common/navMenu'
import type { PageEvents } from '#common/pageEvents'
import { isServiceNotInNav } from '#common/servicesInNav'
import { pageQuery, useBusEvents, useTenantStore } from '#web/base'
import { winShow } from '#common/mainWindow'
import { openNavMenu } from '../openNavMenu'

const schedulePage = '/main/schedule'

interface Menu {
  /** The entries that the user sees, "more" among them. */
  shown: () => NavMenuItem[]
  choose: (entry: NavMenuItem) => void
}

/** What other screens and other windows ask of the navigation, for as long as it is on the page. */
export function useNavRequests(router: Router, { shown, choose }: Menu) {
  const tenant = useTenantStore()
  const open = (entry?: NavMenuItem) => openNavMenu(entry, router)

  const codes = { APPLICATION: ServiceCode.APPLICATION, CONTACTS: ServiceCode.CONTACTS }
  function switchLeftNav(section: keyof typeof codes) {
    const entry = shown().find(({ serviceCode }) => serviceCode === codes[section])
    if (entry) choose(entry)
  }

  /** The service names the entries in the user's language. A page that they no longer offer gives way. */
  async function changeLanguages() {
    const { tenantMenuList, personalMenuList } = await tenant.redirectNavRoute()
    const { path, query } = router.currentRoute.value
    const code = serviceOf({ path, query })
    if (isServiceNotInNav(code)) return open(tenantMenuList[0])
    if (!isAiNavServiceCode(code) || !path.startsWith(RoutePath.AI_AGENT)) return
    const entry = [...tenantMenuList, ...personalMenuList].find(one => String(one.serviceCode) === code)
    if (entry && (entry.link ?? '') !== (query.link ?? '')) await open(entry)
  }

  function switchTargetSchedule(...[scheduleParam]: PageEvents['switchTargetSchedule']) {
    if (document.querySelector('.schedule-detail')) return
    void router.replace({ path: schedulePage, query: pageQuery({ url: schedulePage, scheduleParam }) })
  }

  /** Another window has begun a schedule; its page goes on with it. */
  async function onReceiveScheduleData(data: unknown) {
    await winShow()
    if (typeof data !== 'object' || !data || isServiceNotInNav(ServiceCode.SCHEDULE)) return
    tenant.setScheduleData(data as Record<string, unknown>)
    $eventbus.$emit('closeSysSetDialog')
    if (router.currentRoute.value.path === schedulePage) return
    await router.replace({ path: schedulePage, query: pageQuery({ isBuildSchedule: false }) })
  }

  const onLanguage = () => void changeLanguages()
  useBusEvents({ switchLeftNav, changeLanguages: onLanguage, switchTargetSchedule })
  onScopeDispose(hearShell({ 'dataSync.scheduleData': data => void onReceiveScheduleData(data) }))
}
