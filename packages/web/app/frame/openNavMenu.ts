import type { LocationQueryRaw, Router } from 'vue-router'
import { APP_MODULE_TYPE, RoutePath, ServiceCode, isAiNavServiceCode } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { isTenantAssistant } from '#common/ids'
import { reportNavUsage } from '#common/reportNavUsage'
import { serviceOf, updateActiveMenu } from '#common/navMenu'
import type { MenuEntry } from '#common/actions/frame'
import { pageActions } from '#common/pageActions'
import { useMainStore, useUserStore } from '#web/base'
import { programOf } from '#web/shared/applications/programs'
import { getTaskListUrl } from '#web/shared/taskListUrl'
import loadingList from '#web/web-apps/pages/pictures/loading-list.svg'
import loadingPage from '#web/web-apps/pages/pictures/loading-page.svg'
import { firstPage } from '../firstPage'
import { awaitPage, awaitedOutline, stopAwaiting } from './awaitedPage'
import { attempt } from '#common/attempt'

/** The launcher finds the application's address; a page of the service shows beside the navigation. */
const launchApplication = (serviceCode: string, router: Router) =>
  awaitPage(router, loadingPage, async isWanted => {
    const { qz_id: spaceId, tenant_id: tenantId } = useUserStore().userInfo
    let shown: Promise<unknown> | undefined
    await pageActions.launchApp({
      moduleType: APP_MODULE_TYPE.APPLICATION_CENTER,
      serviceCode,
      spaceId,
      tenantId,
      appParams: { isObtainedAppDetail: false, isNavigationApp: true },
      onBeforeOpen(url, originUrl) {
        if (!isWanted()) return
        shown = router.replace({
          path: `${RoutePath.COMMON_NAV}/${encodeURIComponent(serviceCode)}`,
          query: { url, serviceCode, tenantId, originUrl },
        })
      },
    })
    await shown
  })

/** Beside a chat with an assistant, the page of assistants opens with that one. */
function openAssistants({ serviceCode, link }: MenuEntry, router: Router) {
  const { path, params } = router.currentRoute.value
  const id = String(params.id ?? '')
  const isOther = !path.startsWith(RoutePath.AI_AGENT) && isTenantAssistant(id)
  return router.push({
    path: isOther ? `${RoutePath.AI_AGENT}/${id}` : RoutePath.AI_AGENT,
    query: { serviceCode, link },
  })
}

const openTasks = ({ serviceCode }: MenuEntry, router: Router) =>
  awaitPage(router, loadingList, async isWanted => {
    const url = await getTaskListUrl()
    if (url && isWanted()) await router.replace({ path: '/main/custom', query: { serviceCode, url } })
  })

function openMessages({ serviceCode }: MenuEntry, router: Router) {
  if (router.currentRoute.value.path.startsWith('/main/im')) return void $eventbus.$emit('digestScroll')
  return router.replace({ path: firstPage, query: { serviceCode } })
}

type Open = (entry: MenuEntry, router: Router) => unknown

const page =
  (path: string, way: 'push' | 'replace' = 'replace'): Open =>
  ({ serviceCode }, router) =>
    router[way]({ path, query: { serviceCode } satisfies LocationQueryRaw })

const openings: Record<string, Open> = {
  [ServiceCode.IM]: openMessages,
  [ServiceCode.AI_AGENT]: openAssistants,
  [ServiceCode.APPLICATION]: page('/main/application', 'push'),
  [ServiceCode.CONTACTS]: page('/main/contacts', 'push'),
  [ServiceCode.LIBRARY]: page('/main/library'),
  [ServiceCode.WEB_SIDE]: page('/main/webSide'),
  [ServiceCode.SCHEDULE]: page('/main/schedule'),
  [ServiceCode.TASK]: openTasks,
  [ServiceCode.WORK_CIRCLE]: page('/main/workCircle'),
  [ServiceCode.COLLECTION]: page('/main/collection'),
  [ServiceCode.SYNC_FILE]: page('/main/cloudSync'),
  [ServiceCode.TRANSFER_LIST]: () => void $eventbus.$emit('showTransferFileList'),
  [ServiceCode.CAST]: () => pageActions.startBjCast({}),
}

function openingOf(serviceCode: string): Open {
  if (Object.hasOwn(openings, serviceCode)) return openings[serviceCode]!
  if (isTenantAssistant(serviceCode)) return page(`${RoutePath.AI_AGENT}/${serviceCode}`, 'push')
  const program = programOf(serviceCode)
  // it may have to be installed first, and the page on show keeps its mark meanwhile
  if (program) return () => void attempt('打开应用', program)
  return (_, router) => launchApplication(serviceCode, router)
}

/** These leave the user where he is, also where he waits for a page. */
const isInOwnWindow = (serviceCode: string) =>
  serviceCode === ServiceCode.TRANSFER_LIST || serviceCode === ServiceCode.CAST || !!programOf(serviceCode)

/** Starts what an entry of the navigation stands for. The promise is for those who wait for its page. */
export async function openNavMenu(entry: MenuEntry | undefined, router: Router): Promise<void> {
  if (!entry) return
  const serviceCode = String(entry.serviceCode)
  const isOnShow = serviceOf(router.currentRoute.value) === serviceCode
  if (!isInOwnWindow(serviceCode)) stopAwaiting(router)
  const opened = attempt('打开导航入口', () => openingOf(serviceCode)({ ...entry, serviceCode }, router))

  const assistant = entry.link ? '新Nimbo' : '老Nimbo'
  reportNavUsage(`nav_menu_${serviceCode}`, isAiNavServiceCode(serviceCode) ? assistant : entry.name)

  await opened
  if (isOnShow) $eventbus.$emit('entryPressedAgain')
  // what has a window of its own leaves the page as it was; after signing in there has to be one
  if (!router.currentRoute.value.path.startsWith('/main')) await router.replace(firstPage)
  // an entry chosen meanwhile stays marked until its page comes
  if (awaitedOutline(router)) return
  // the entry of the page on show is the marked one; the transfer list lies over the page until it closes
  if (serviceCode !== ServiceCode.TRANSFER_LIST || !$eventbus.isHeard('showTransferFileList'))
    updateActiveMenu(useMainStore(), router.currentRoute.value)
}
