import { type Call } from '../http/call'
import { type Routes, open, portal } from '../http/routes'
import { page } from './visits'

/** Who the page takes its visitor for. */
function visitorOf(call: Call): string {
  try {
    return call.backend.people.get(call.member)?.name ?? ''
  } catch {
    return ''
  }
}

/** A page that says for whom it is, with buttons that tell the client something. */
const plainPage = (title: string, messages: Record<string, object> = {}) =>
  open(call => {
    const visitor = visitorOf(call)
    const buttons = Object.entries(messages).map(
      ([name, message]) =>
        `<button onclick='korvane.sendToWindow(${JSON.stringify(message).replaceAll("'", '&#39;')})'>${name}</button> `,
    )
    const greeting = visitor ? `${visitor}，您好。` : '您尚未登录。'
    return page(title, `<p>${greeting}${call.text('messageTaskId')}</p>${buttons.join('')}`)
  })

const root: Routes = {
  'GET /': plainPage('工作台', {
    切换到蓝海创新: { type: 'CHANGE_SPACE', data: { tenantId: 'lanhai2021' } },
    退出登录: { type: 'LOGOUT' },
  }),
}
const member = { type: 'showUserInfo', memberId: '2001', vltUserId: 'u2001' }

export const workbench = portal('', root)
export const workCircle = portal('/sorrel-ec-feed', {
  'GET /zul-wh/webWorkCircle/index.html': plainPage('工作圈', { 查看李四的名片: member }),
})
export const tasks = portal('/sorrel-ec-logger', {
  'GET /task/index/taskCenter': ({ backend }) => `${backend.url}/sorrel-ec-logger/zul-wh/tasks/index.html`,
  'GET /zul-wh/tasks/index.html': plainPage('任务清单'),
})
export const schedule = portal('/sorrel-ec-schedule', {
  ...Object.fromEntries(
    ['v2/schedule/invite/accept', 'v2/schedule/invite/reject', 'v1/share/agree', 'v1/share/refuse'].map(
      path => [`POST /api/${path}`, () => ({})],
    ),
  ),
  'GET /zul-wh/schedule/index.html': plainPage('日程'),
  'POST /api/v2/schedule/redirect/getH5Urls': ({ backend }) => ({
    pcUrl: { shortCutCreateUrl: `${backend.url}/sorrel-ec-schedule/zul-wh/schedule/add.html` },
  }),
  'GET /zul-wh/schedule/add.html': plainPage('新建日程', { 完成: { type: 'createScheduleSuccess' } }),
  'POST /api/v2/view/conflict/schedule/list': call => ({
    userConflictSchedules: Object.fromEntries(call.texts('vltUserIds').map(id => [id, []])),
  }),
})
