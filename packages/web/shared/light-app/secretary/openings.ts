import { appConfig } from '#common/appConfig'
import { APP_MODULE_TYPE, MeetingInviteType, ServiceCode, appLimits } from '#common/constants'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isServiceNotInNav } from '#common/servicesInNav'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { withQuery } from '#http/address'
import { getServiceInfo } from '#http/callbacks/applications'
import { Toast } from '#web/base'
import { castByCommand } from '../../castByCommand'
import { assistantOpenType, openForAssistant } from '../../openForAssistant'
import { servicePages } from '../../servicePages'
import type { AppOperations } from '../appCommands'

/** A whole address stays as it is: what its query leaves open is for the page there. */
const atPortal = (address: string) =>
  /^https?:\/\//.test(address) ? address : address.replace('${domain.url}', () => appConfig.dovHost)

function openVideoMeeting() {
  const chooser = {
    inviteType: MeetingInviteType.START_MEETING,
    id: appLimits.videoMeetingTile,
    from: 'copilot',
  }
  return pageActions.openMeetingChooser(chooser)
}

async function launch(serviceCode: string) {
  const { token, qz_id: spaceId } = vuexBridge.getLogonUser() ?? {}
  const detail = await getServiceInfo({ serviceCode, token, tenantId: vuexBridge.getTenantId() ?? '' })
  if (isError(detail) || !detail) return void Toast({ message: lang('暂不支持该功能') })
  const { id, pcUrl, appType, pcOpenType } = detail
  await pageActions.launchApp({
    url: pcUrl,
    appId: id,
    serviceCode,
    spaceId: textOf(spaceId),
    moduleType: APP_MODULE_TYPE.UNIVERSAL,
    appParams: {
      app: { appType, pcUrl, pcOpenType, id: serviceCode },
      openType: pcOpenType,
      isObtainedAppDetail: true,
    },
    onSideBarOpen: address =>
      void openForAssistant({ url: atPortal(address), pcOpenType: assistantOpenType.besideChat }),
  })
}

async function openApp({ service_code, url, pcOpenType, params }: Fields): Promise<void> {
  const serviceCode = textOf(service_code)
  if (serviceCode === ServiceCode.VIDEO_MEETING) return openVideoMeeting()
  if (serviceCode === ServiceCode.CAST) {
    const cast = fieldsOf(params)
    return castByCommand({ ...cast, isAuto: cast.type === 'bijie' && cast.code ? 1 : 0 })
  }
  if (serviceCode) return launch(serviceCode)
  if (url) return openForAssistant({ url: atPortal(textOf(url)), pcOpenType })
}

async function openSchedule({ pcOpenType, sid, curDate, date, tenantId }: Fields): Promise<void> {
  if (!isServiceNotInNav(ServiceCode.SCHEDULE) && !pcOpenType) {
    return pageActions.openSchedulePage(
      sid ? { type: 'detail', id: sid, ...(Boolean(date) && { date }) } : {},
    )
  }
  const url = withQuery(appConfig.dovHost + servicePages.schedule, {
    token: vuexBridge.getLogonUser()?.token,
    locale: vuexBridge.getLanguage().alias,
    timesp: Date.now(),
    ...(sid
      ? { type: 'showScheduleDetail', id: textOf(sid), curDate: textOf(curDate) }
      : { type: 'BUILD_SCHEDULE' }),
  })
  await openForAssistant({ url, pcOpenType, tenantId: textOf(tenantId) })
}

/** The app has its answer at once; whoever cannot open says so on the screen. */
const opening =
  (open: (data: Fields) => Promise<unknown>) =>
  (data: Fields): void => {
    open(data).catch((error: unknown) => logger.warn({ message: '智能体卡片操作失败', extra: { error } }))
  }

/** What the buttons of the assistant's cards open. */
export const openings = {
  openApp: opening(openApp),
  openApproval: opening(() =>
    openForAssistant({ url: appConfig.dovHost + servicePages.approvals, isApplication: true }),
  ),
  openNotifications: opening(() => openForAssistant({ url: appConfig.dovHost + servicePages.announcements })),
  openSchedule: opening(openSchedule),
  openVideoMeeting: opening(openVideoMeeting),
} satisfies AppOperations
