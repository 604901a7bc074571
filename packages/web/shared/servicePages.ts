/** Pages of the service that the client opens by itself, from the service's root. */
export const servicePages = {
  approvals:
    '/sorrel-ec-iform/sso/caslogin/BpmCenter/BpmCenter?page=iformWorkBench&appsource=approve&sysId=plovik',
  announcements: '/sorrel-ec-announce/zul-wh/announcement/index.html#/home',
  schedule: '/sorrel-ec-schedule/zul-wh/schedule/index.html',
} as const
