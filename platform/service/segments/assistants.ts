import { type Routes, portal } from '../http/routes'

const resourceRoutes: Routes = {
  /** Whether the company has digital assistants. */
  'GET /rest/v1/category/updates': () => ({ update: true }),
}

const craftelRoutes: Routes = {
  'GET /rest/v1/copilot/setting/initial/greeting': call => [
    {
      sysid: 'copilot-daily',
      name: '日程小助手',
      avatar: `${call.backend.url}/static/icons/calendar-event.svg`,
      ctime: new Date(call.backend.now()).setHours(0, 0, 0, 0),
      seen: true,
      isTop: false,
      isNoDisturb: false,
    },
  ],
  'POST /rest/v1/copilot/setting': call => call.fields,
}

export const resource = portal('/sorrel-ec-resource', resourceRoutes)
export const craftelMobile = portal('/ombra-craftel-mobile', craftelRoutes)
