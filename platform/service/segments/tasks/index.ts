/*
 * Keeps members' tasks and carries messages from a client to the page that makes a task of them.
 * The client stores the messages under a key, the page fetches them with it, and `add` writes the
 * task to the member's records. The messages wait in memory and are gone after a restart; tasks
 * are kept by the backend.
 */
import { randomUUID } from 'node:crypto'
import { staffIdOf } from '#common/ids'
import { assistantId } from '../../company/conversations'
import { tenantOf } from '../../company/tenantOf'
import { type Call, listOfTexts } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import create from './create.js?raw'
import list from './list.js?raw'

interface Source {
  desc?: unknown
  image?: unknown[]
  from?: string
}

/** What clients want to make tasks of, until the page has fetched it. */
const sources = new Map<string, string>()

/**
 * An unknown or missing key gives no lines and no sender instead of an error. Pictures become one
 * '[图片]' each, after the texts.
 */
function sourceOf(call: Call) {
  const { desc, image = [], from = '' } = JSON.parse(sources.get(call.text('key')) ?? '{}') as Source
  return { lines: [...listOfTexts(desc), ...image.map(() => '[图片]')], from }
}

function add(call: Call) {
  const title = call.text('title').trim()
  if (!title) throw new Refusal(400, '请输入任务标题')
  // The company is stored with the task because the list shows only tasks of the company the
  // member is currently in.
  const { id } = call.backend.records.add(call.member, 'task', {
    title,
    lines: call.texts('lines'),
    from: call.text('from'),
    due: call.text('due'),
    isDone: false,
    ts: call.backend.now(),
    tenant: tenantOf(call),
  })
  return { id }
}

const idIn = (call: Call) => Number(call.text('id'))

function change(call: Call) {
  const { title, due, isDone } = call.fields
  // Fields that are absent or of the wrong type add nothing. For example, a blank title with
  // `isDone: true` marks the task as done and keeps its old title.
  const changes = {
    ...(typeof title === 'string' && title.trim() && { title: title.trim() }),
    ...(typeof due === 'string' && { due }),
    ...(typeof isDone === 'boolean' && { isDone }),
  }
  if (!call.backend.records.change(call.member, 'task', idIn(call), changes)) {
    throw new Refusal(404, '该任务不存在或已删除')
  }
  return {}
}

const requests: Routes = {
  'POST /rest/v1/cache': call => {
    const key = randomUUID()
    // Kept as the text that came; it is parsed only when the page asks for it.
    sources.set(key, call.text('data'))
    return { key }
  },
  'GET /task/index/taskCenter': ({ backend }) => `${backend.url}/sorrel-ec-logger/zul-wh/tasks/index.html`,
  'GET /zul-wh/tasks/source': sourceOf,
  'GET /zul-wh/tasks/list': call =>
    call.backend.records.list(call.member, 'task').filter(({ tenant }) => tenant === tenantOf(call)),
  'POST /zul-wh/tasks/add': add,
  'POST /zul-wh/tasks/change': change,
  'POST /zul-wh/tasks/remove': call => {
    call.backend.records.remove(call.member, 'task', idIn(call))
    return {}
  },
  /** Whether an assistant may answer in the member's name. */
  'GET /ai/staff/isAllowed': () => ({ allowed: true, staffId: staffIdOf(assistantId) }),
}

/** What members have set themselves to do. */
export const tasks = portal('/sorrel-ec-logger', requests, {
  'GET /task/api/msgTransToTask': companyPage('新建任务', create),
  'GET /zul-wh/tasks/index.html': companyPage('任务清单', list),
})
