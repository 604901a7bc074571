import { recallTime } from '../../company/policy'
import { json } from '../../http/reply'
import { type Routes, open } from '../../http/routes'

/** Those that clients bring along whole. */
const languages = [
  ['System', '跟随系统'],
  ['zh_CN', '简体中文'],
  ['zh_TW', '繁體中文'],
  ['en_US', 'English'],
]

const notes = (...lines: string[]) => `<ul>${lines.map(line => `<li>${line}</li>`).join('')}</ul>`

const versions = [
  {
    vercode: '8.5.0',
    created: Date.parse('2026-05-12'),
    zhDesc: notes('左侧导航栏可以展开，并显示最近使用的应用', '工作状态可以自定义图标和结束时间'),
    enDesc: notes(
      'The navigation can be widened and lists recently used apps',
      'Your own icons for your status',
    ),
  },
  {
    vercode: '8.3.0',
    created: Date.parse('2026-01-20'),
    zhDesc: notes('消息可以稍后处理', '搜索结果按类别显示'),
    enDesc: notes('Messages can wait until later', 'Search results by kind'),
  },
  {
    vercode: '8.0.0',
    created: Date.parse('2025-09-02'),
    zhDesc: notes('全新的界面', '聊天记录的加载更快'),
    enDesc: notes('A new look', 'Older messages load faster'),
  },
]

/** What the company's administrator has set. */
export const configRoutes: Routes = {
  'GET /config/pc/tenantSetting': () => ({
    funcSetting: {
      superGroup: false,
      aiEnhance: true,
      xtbg: 1,
      superEntrance: true,
      aiSearch: true,
      advancedSpeech: 0,
      securityInspection: 1,
      ocr: true,
    },
    todoSetting: { todoModule: 1 },
    msgRecallTime: recallTime,
    contactSetting: { avatarColorMode: 0 },
    driftTenantsUrls: {},
  }),
  /** What members can put on their desktop, beside the client's own. */
  'GET /config/pc/widgetTemplates': ({ backend }) => [
    { id: 'widget.schedule.day', url: `${backend.url}/sorrel-ec-schedule/zul-wh/schedule/widgets-day` },
  ],
  /** Tenants of one group share the web front ends that clients keep. */
  'GET /nluser/web/tgcode': () => 'xinghe',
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
    const current = call.backend.records.languageOf(call.member, call.text('locale'))
    return languages.map(([code, name]) => ({ code, name, isCurrent: code === current }))
  },
  'GET /config/pc/multiLangData': open(call => ({
    url: `${call.backend.url}/static/languages/${encodeURIComponent(call.text('language'))}.js`,
  })),
  'GET /common/pc/version/list': () => versions,
}
