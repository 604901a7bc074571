import { recallTime } from '../../company/policy'
import { type Routes } from '../../http/routes'

/** What the company's administrator has set. */
export const configRoutes: Routes = {
  'GET /config/pc/tenantSetting': () => ({
    funcSetting: {
      superGroup: false,
      aiEnhance: true,
      xtbg: 1,
      superEntrance: true,
      advancedSpeech: 0,
      securityInspection: 1,
    },
    todoSetting: { todoModule: 1 },
    msgRecallTime: recallTime,
    contactSetting: { avatarColorMode: 0 },
    driftTenantsUrls: {},
  }),
  'GET /config/pc/tenantMsgRecallTime': () => ({ msgRecallTime: recallTime }),
  'GET /nluser/web/tgcode': () => '',
}
