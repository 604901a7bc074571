import { getJiraDomain } from '#common/appConfig'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import type { AppOperations } from './appCommands'

/** What the issue tracker's web app may ask of the client. */
export const operations: AppOperations = {
  init: async () => ({
    ...getJiraDomain(),
    accessToken: await pageActions.getJiraAccessToken(),
    apiPath: '/rest/api/zone/oauth',
    userInfo: vuexBridge.getLogonUser(),
  }),
}
