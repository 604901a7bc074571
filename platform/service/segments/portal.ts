import { applications } from '../company/applications'
import type { Call } from '../http/call'
import { Refusal } from '../http/reply'
import { type Routes, portal } from '../http/routes'
import { translatorFor } from '../pages/language'
import { centreRoutes } from './applicationCentre'
import { navigationRoutes } from './navigation'
import { themeOf } from './workbench/themes'

/** Kind of application and how it opens, where that is not signed on in the client's own browser. */
const ways: Record<string, [appType: number, pcOpenType: number]> = {
  'meeting-rooms': [3, 2],
}

function detailOf(call: Call, code: string) {
  const found = applications(call.backend.url).find(({ serviceCode }) => serviceCode === code)
  if (!found) throw new Refusal(404, '应用不存在或已停用')
  const [appType, pcOpenType] = ways[code] ?? [1, 2]
  const { serviceCode, serviceName, serviceIcon, url } = found
  const application = { id: code, serviceCode, name: translatorFor(call)(serviceName), logo: serviceIcon }
  return { ...application, pcUrl: url, appType, pcOpenType, isOauth: 1 }
}

/** What the client's "+" offers: actions of its own, and an application. */
function quickLaunch(call: Call) {
  const { backend } = call
  const t = translatorFor(call)
  const actions = [
    ['发起群聊', 'launchGroupChat', 'XTQUNLIAO001', 'users-plus'],
    ['发起超级群', 'launchSuperGroupChat', 'XTCHAOJIQUN001', 'sparkles'],
    ['添加好友', 'addFriend', 'XTHAOYOU001', 'user-plus'],
    ['新建日程', 'buildSchedule', 'XTRICHENG000000000', 'calendar-plus'],
    ['发起会议', 'launchMeeting', 'XTSHIPINHY00000000', 'video-plus'],
    ['加入会议', 'joinMeeting', 'XTSHIPINHY00000000', 'door-enter'],
    ['预约会议', 'reserveMeeting', 'XTSHIPINHY00000000', 'calendar-event'],
    ['语音会议', 'startFlashNote', 'XTYUYINHY00000000', 'phone'],
  ].map(([name, action, serviceCode, icon]) => ({
    name: t(name!),
    icon: `${backend.url}/static/icons/${icon}.svg`,
    pcUrl: `drumlet://${action}`,
    serviceCode,
  }))
  const survey = applications(backend.url).find(({ serviceCode }) => serviceCode === 'survey')
  if (!survey) return actions
  const { serviceName, serviceIcon: icon, url: pcUrl, serviceCode } = survey
  return [...actions, { name: t(serviceName), icon, pcUrl, serviceCode, appType: 1, pcOpenType: 2 }]
}

const routes: Routes = {
  ...navigationRoutes,
  ...centreRoutes,
  'GET /apply/pc/api/v3/app/pcPluginList': quickLaunch,
  'GET /apply/pc/api/v1/app/serviceVO': call => detailOf(call, call.text('serviceCode')),
  'GET /apply/pc/api/v1/app/apply': call => detailOf(call, call.text('appId')),
  'GET /apply/pc/api/v2/app/oauth': call => ({ pcUrl: detailOf(call, call.text('serviceCode')).pcUrl }),
  'GET /pc/api/v1/common/web/theme': themeOf,
  'GET /banner/pc/api/v3/getPcLoginBanners': () => ({ isPcLoginAdCustom: 0, isPcLogoCustom: 0 }),
}

/** Navigation and applications. */
export const vortlPortal = portal('/ombra-vortl-portal', routes)
