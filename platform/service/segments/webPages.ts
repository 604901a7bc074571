import { randomUUID } from 'node:crypto'
import { staffIdOf } from '#common/ids'
import { assistantId } from '../company/conversations'
import { type Call } from '../http/call'
import { escaped } from '../http/markup'
import { type Routes, open, portal } from '../http/routes'
import { dayWidget } from './dayWidget'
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

const answered = (pending: 1 | 2) => (call: Call) => {
  const ids = [...call.texts('scheduleIds'), call.text('shareId')].filter(Boolean)
  for (const sid of ids) call.backend.records.add(call.member, 'invitation', { sid, pending })
  return {}
}

/** How the one who asks has answered invitations; 0 where he has not. */
const pendingStates = (call: Call) => {
  const answers = call.backend.records.list(call.member, 'invitation')
  const stateOf = (id: string) => answers.findLast(({ sid }) => sid === id)?.pending ?? 0
  return {
    operationRes: Object.fromEntries(call.texts('pendingIds').map(id => [id, { pending: stateOf(id) }])),
  }
}

/** Shows what the client asks of the calendar. */
const calendar = `<ol></ol><script>
addEventListener('message', ({ data }) => {
  if (data?.messageSource !== 'korvanePreload') return
  const { messageSource, type, ...rest } = data
  const item = document.createElement('li')
  item.textContent = type + ' ' + JSON.stringify(rest)
  document.querySelector('ol').append(item)
})
korvane.sendToWindow({ type: 'onLoad' })
</script>`

export const schedule = portal('/sorrel-ec-schedule', {
  'POST /api/v2/schedule/invite/accept': answered(1),
  'POST /api/v2/schedule/invite/reject': answered(2),
  'POST /api/v1/share/agree': answered(1),
  'POST /api/v1/share/refuse': answered(2),
  'POST /api/v1/schedule/status/invite/schedule/operation/pending': pendingStates,
  'POST /api/v1/schedule/status/share/calendar/operation/pending': pendingStates,
  'GET /api/v2/schedule/status/work/notify/read': call => {
    const ids = call.text('businessIds').split(',')
    for (const account of ['notify_app', 'notify_alarm'] as const) {
      call.backend.notices.mark(String(call.member), account, true, ids)
    }
    return {}
  },
  'GET /api/v2/setting/query': () => ({ userSetting: { popWin: true } }),
  'GET /zul-wh/schedule/index.html': plainPage(
    '日程',
    {
      加入会议: { type: 'joinMeeting', data: { code: '123456789' } },
      搜索日程: { type: 'openGlobalSearch' },
    },
    calendar,
  ),
  'POST /api/v2/schedule/redirect/getH5Urls': ({ backend }) => ({
    pcUrl: { shortCutCreateUrl: `${backend.url}/sorrel-ec-schedule/zul-wh/schedule/add.html` },
  }),
  'GET /zul-wh/schedule/widgets-day': dayWidget,
  'GET /zul-wh/schedule/add.html': plainPage('新建日程', { 完成: { type: 'createScheduleSuccess' } }),
  'POST /api/v2/view/conflict/schedule/list': call => ({
    userConflictSchedules: Object.fromEntries(call.texts('vltUserIds').map(id => [id, []])),
  }),
})
