import type { LaunchOptions } from '#common/actions/webApps'
import { APP_MODULE_TYPE } from '#common/constants'
import { applicationTab } from '#web/shared/applications/applicationTab'
import { APP_OPEN_TYPE, AppOpener } from './appOpener'
import { openLink } from './openLink'

/** Opens an application wherever the user meets it: beside the caller, in the navigation's page, or as a link. */
export async function launchApp(options: LaunchOptions) {
  const app = await new AppOpener(options).getApp()
  if (!app) return
  const { url = '', openType, appName, appLogo, originUrl, isApplication } = app
  const { moduleType, serviceCode, appParams, spaceId, tenantId, safeCheck, onBeforeOpen, onSideBarOpen } =
    options
  const isOfNavigation = Boolean(appParams?.isNavigationApp)
  if (isOfNavigation && /^https?:\/\//i.test(url)) return onBeforeOpen?.(url, originUrl)
  if (!isOfNavigation) onBeforeOpen?.()
  // Where there is no side bar, the application still opens.
  if (openType === APP_OPEN_TYPE.SIDE_BAR && onSideBarOpen) return onSideBarOpen(url)
  if (!url) return
  const isOfCentre = moduleType === APP_MODULE_TYPE.APPLICATION_CENTER && serviceCode
  await openLink({
    url,
    uuid: isOfCentre ? applicationTab(tenantId || '', serviceCode) : undefined,
    use: openType === APP_OPEN_TYPE.WINDOW ? 'internalBrowser' : undefined,
    favicon: appLogo,
    title: appName,
    partition: `persist:${tenantId || spaceId || ''}`,
    customArgs: { qzId: spaceId, tenantId },
    safeCheck,
    startsProgram: isApplication,
  })
}
