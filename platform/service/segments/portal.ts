import { type Routes, portal } from '../http/routes'

const entry = (serviceCode: string, name: string, order: number, icon: string) => ({
  serviceCode,
  name,
  order,
  type: 'service',
  icon,
  selectedIcon: icon,
})

const applications: [code: string, name: string, english: string, icon: string][] = [
  ['attendance', '考勤打卡', 'Attendance', 'clock-check'],
  ['approval', '审批中心', 'Approvals', 'rubber-stamp'],
  ['expenses', '费用报销', 'Expenses', 'receipt'],
  ['meeting-rooms', '会议室预订', 'Meeting rooms', 'door'],
  ['survey', '问卷调查', 'Surveys', 'list-check'],
  ['training', '培训学习', 'Training', 'school'],
]

const applicationOf = (
  url: string,
  [serviceCode, serviceName, english, icon]: (typeof applications)[number],
) => ({
  serviceCode,
  serviceName,
  serviceNameMultiLangText: { zh_CN: serviceName, en_US: english },
  serviceIcon: `${url}/static/icons/${icon}.svg`,
  serviceType: 1,
  url: `${url}/static/apps/${serviceCode}`,
})

const routes: Routes = {
  'GET /navbar/pc/api/v3/pc/menubar/menuitems': () => ({
    tenant: [
      entry('-2', '消息', 1, 'icon-nav-im'),
      entry('XTTONGXUNLU0000000', '通讯录', 2, 'icon-nav-contacts'),
      entry('XTRICHENG000000000', '日程', 3, 'icon-nav-schedule'),
      entry('xt_xwk_pc', '文库', 4, 'icon-nav-library'),
      entry('-1', '应用', 5, 'icon-nav-application'),
    ],
    personal: [],
    sys: [
      entry('-4', '收藏', 1, 'icon-nav-collection'),
      entry('-6', '传输列表', 2, 'icon-nav-transfer'),
      entry('-10', '云同步', 3, 'icon-nav-transfer'),
    ],
  }),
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
  'GET /apply/pc/api/v1/app/all/application': ({ backend }) => {
    const sub = applications.map(application => applicationOf(backend.url, application))
    return { content: { domain: [{ id: '1', name: '协同办公', code: 'office', type: 1, sub }] } }
  },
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
