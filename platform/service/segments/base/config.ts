import { recallTime } from '../../company/policy'
import { json } from '../../http/reply'
import { type Routes, open } from '../../http/routes'

const languages = [
  ['zh_CN', '简体中文'],
  ['zh_TW', '繁體中文'],
  ['en_US', 'English'],
]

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
  'GET /config/pc/watermark': () =>
    json({
      status: 1,
      data: {
        pcEnable: true,
        enableKeys: 'username,mobileLast4',
        customText: '',
        size: 14,
        angle: 20,
        color: '#8a94a6',
        opaque: 6,
      },
    }),
  'GET /config/pc/multiLang': call => {
    const current = call.text('locale') || 'zh_CN'
    return languages.map(([code, name]) => ({ code, name, isCurrent: code === current }))
  },
  'GET /config/pc/multiLangData': open(call => ({
    url: `${call.backend.url}/static/languages/${encodeURIComponent(call.text('language'))}.js`,
  })),
  'GET /common/pc/version/list': () => [],
  'GET /nluser/web/tgcode': () => '',
}
