import { type Routes, portal } from '../http/routes'
import { applications } from './applications'
import { navigationRoutes } from './navigation'

const routes: Routes = {
  ...navigationRoutes,
  'GET /apply/pc/api/v3/app/pcPluginList': () =>
    [
      ['发起群聊', 'launchGroupChat', 'XTQUNLIAO001'],
      ['添加好友', 'addFriend', 'XTHAOYOU001'],
      ['新建日程', 'buildSchedule', 'XTRICHENG000000000'],
    ].map(([name, action, serviceCode]) => ({
      name,
      icon: 'icon-nav-add',
      pcUrl: `drumlet://${action}`,
      serviceCode,
    })),
  'GET /apply/pc/api/v1/app/all/application': ({ backend }) => ({
    content: {
      domain: [{ id: '1', name: '协同办公', code: 'office', type: 1, sub: applications(backend.url) }],
    },
  }),
  'GET /apply/pc/api/v1/app/common/serviceVO': () => [],
  'GET /apply/pc/api/v1/app/tenant/serviceVO': () => [],
  'GET /apply/pc/api/v1/app/tenant/version': () => ({ hasNew: false }),
  'GET /apply/pc/api/v1/apply/banner': () => [],
  'GET /pc/api/v1/common/is/superAdmin': () => false,
  'GET /pc/api/v1/common/web/theme': () => ({ pcEnable: false }),
  'GET /banner/pc/api/v3/getPcLoginBanners': () => ({ isPcLoginAdCustom: 0, isPcLogoCustom: 0 }),
}

/** Navigation and applications. */
export const vortlPortal = portal('/ombra-vortl-portal', routes)
