import { randomUUID } from 'node:crypto'
import { staffIdOf } from '#common/ids'
import { assistantId } from '../company/conversations'
import { type Call } from '../http/call'
import { escaped } from '../http/markup'
import { open, portal } from '../http/routes'
import { page } from '../pages/companyPage'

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

const member = { type: 'showUserInfo', memberId: '2001', vltUserId: 'u2001' }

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
  'GET /oa-meeting/thirdPart/redirectVideoMeetingPage': plainPage('预约会议'),
  'GET /oa-audio/index/create': plainPage('语音会议'),
  /** Whether an assistant may answer in the member's name. */
  'GET /ai/staff/isAllowed': () => ({ allowed: true, staffId: staffIdOf(assistantId) }),
})

export const announcements = portal('/sorrel-ec-announce', {
  'GET /zul-wh/announcement/index.html': plainPage('企业公告'),
})
export const helpCentre = portal('/ombra-hc-client', {
  'GET /zul-wh/client/index.html': plainPage('帮助中心'),
})
export const approvals = portal('/sorrel-ec-iform', {
  'GET /sso/caslogin/BpmCenter/BpmCenter': plainPage('审批中心'),
})
