import { randomUUID } from 'node:crypto'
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
export const plainPage = (title: string, messages: Record<string, object> = {}, content = '') =>
  open(call => {
    const visitor = visitorOf(call)
    const buttons = Object.entries(messages).map(
      ([name, message]) =>
        `<button onclick='korvane.sendToWindow(${JSON.stringify(message).replaceAll("'", '&#39;')})'>${name}</button> `,
    )
    const greeting = visitor ? `${visitor}，您好。` : '您尚未登录。'
    return page(title, `<p>${greeting}${call.text('messageTaskId')}</p>${buttons.join('')}${content}`)
  })

interface TaskSource {
  desc?: string[]
  image?: string[]
  from?: string
}

const readTask = (text = '{}') => JSON.parse(text) as TaskSource

const escaped = (text: string) => text.replace(/[<>&"]/g, sign => `&#${sign.charCodeAt(0)};`)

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
/** What clients want to make tasks of, until the task page has fetched it. */
const taskSources = new Map<string, string>()

const taskPage = open(call => {
  const { desc = [], image = [], from = '' } = readTask(taskSources.get(call.text('key')))
  const lines = [...desc, ...image.map(() => '[图片]')].map(line => `<li>${escaped(line)}</li>`)
  const create = 'korvane.sendToWindow({ type: "save" }); korvane.sendToWindow({ type: "close" })'
  const list = `<p>来自：${escaped(from)}</p><ul>${lines.join('')}</ul>`
  return page('新建任务', `${list}<button onclick='${create}'>创建</button>`)
})

export const tasks = portal('/sorrel-ec-logger', {
  'POST /rest/v1/cache': call => {
    const key = randomUUID()
    taskSources.set(key, call.text('data'))
    return { key }
  },
  'GET /task/api/msgTransToTask': taskPage,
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
