import { inAllLanguages } from '../../pages/texts/index'

/** What every group can use, beside its chat. The client fills in the group. */
export const groupApps = (url: string) =>
  [
    [
      'XTQUNTOUPIAO001',
      '群投票',
      'chart-bar',
      '/sorrel-ec-link/zul-wh/groupapp/index.html?app=XTQUNTOUPIAO001&',
    ],
    ['XTQUNGONGGAO001', '群日历', 'calendar-event', '/sorrel-ec-schedule/zul-wh/schedule/index.html?'],
  ].map(([serviceCode, appName, icon, page]) => ({
    serviceCode,
    tqeId: serviceCode,
    appName,
    i18n: inAllLanguages(appName!),
    iconMini: `${url}/static/icons/${icon}.svg`,
    icon: `${url}/static/icons/${icon}.svg`,
    site: 1,
    openUrl: `${url}${page}groupId=\${groupId}&locale=\${locale}`,
    pcOpenType: 4,
  }))
