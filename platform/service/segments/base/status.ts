import type { Backend } from '../../backend'
import { type Call, isFields } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { type Translate, languageFor, translator, translatorFor } from '../../pages/language'

/** Statuses that everybody can choose; their ids are below those of the members' own. */
const provided = [
  { id: -1, description: '会议中', icon: 'users-group' },
  { id: -2, description: '专注中', icon: 'focus-2' },
  { id: -3, description: '出差中', icon: 'plane' },
  { id: -4, description: '请假中', icon: 'beach' },
  { id: -5, description: '外出', icon: 'walk' },
  { id: -6, description: '居家办公', icon: 'home' },
]

function statusesOf({ records, now, url }: Backend, member: number, t: Translate) {
  const [current] = records.list(member, 'currentStatus')
  const isOver = current !== undefined && current.endTime !== '' && current.endTime <= now()
  const own = records.list(member, 'status').map(status => ({ ...status, type: 0 }))
  const general = provided.map(({ id, description, icon }) => ({
    id,
    description: t(description),
    icon: `${url}/static/icons/${icon}.svg`,
    type: 1,
    autoReplies: [] as unknown[],
    ustateInfo: { endTime: '' as number | '', immersion: false },
  }))
  return [...own, ...general].map(status => {
    const isCurrent = !isOver && status.id === current?.statusId
    const { immersion } = status.ustateInfo
    const endTime = isCurrent ? current.endTime : status.ustateInfo.endTime
    return { ...status, isCurrent, ustateInfo: { id: status.id, immersion, endTime } }
  })
}

/** What others see of a member's status. */
function shownStatus(backend: Backend, memberId: number, t: Translate) {
  const current = statusesOf(backend, memberId, t).find(status => status.isCurrent)
  const { icon = '', description = '', ustateInfo } = current ?? {}
  return { memberId, icon, description, ...(ustateInfo?.endTime && { endTime: ustateInfo.endTime }) }
}

/** Everybody who is online hears of a new status at once, in his language. */
function tellStatus(backend: Backend, member: number) {
  const { messenger, people, records } = backend
  const readers = people.all().map(({ id }) => ({ id, language: languageFor(records, id) }))
  for (const language of new Set(readers.map(reader => reader.language))) {
    messenger.push(
      readers.filter(reader => reader.language === language).map(({ id }) => String(id)),
      {
        category: 'KorvaneNotice',
        from: String(member),
        attributes: {
          noticeType: 'ustate',
          businessObj: { data: [shownStatus(backend, member, translator(language))] },
        },
      },
    )
  }
}

function setCurrent({ backend, session }: Call, id: number, endTime: number | '') {
  const { member } = session
  backend.records.replace(member, 'currentStatus', id === 0 ? [] : [{ statusId: id, endTime }])
  tellStatus(backend, member)
}

/** Clients show a status until they hear that it is over. */
export function endStatuses(backend: Backend): void {
  const { people, records, now } = backend
  for (const { id } of people.all()) {
    const [current] = records.list(id, 'currentStatus')
    if (!current?.endTime || current.endTime > now()) continue
    records.replace(id, 'currentStatus', [])
    tellStatus(backend, id)
  }
}

function save(call: Call) {
  const { records } = call.backend
  const { member } = call.session
  const info = isFields(call.fields.ustateInfo) ? call.fields.ustateInfo : {}
  const endTime: number | '' = Number(info.endTime) || ''
  const id = Number(call.text('id'))
  if (id < 0) return setCurrent(call, id, endTime)
  const status = {
    icon: call.text('icon'),
    description: call.text('description').slice(0, 120),
    autoReplies: Array.isArray(call.fields.autoReplies) ? call.fields.autoReplies : [],
    ustateInfo: { endTime, immersion: info.immersion === true },
  }
  const saved = id ? records.change(member, 'status', id, status) : records.add(member, 'status', status)
  if (!saved) throw new Refusal(404, '状态不存在')
  const [current] = records.list(member, 'currentStatus')
  if (current?.statusId === saved.id) setCurrent(call, saved.id, endTime)
}

export const statusRoutes: Routes = {
  'GET /user/pc/ustate/list': call => statusesOf(call.backend, call.session.member, translatorFor(call)),
  'POST /user/pc/ustate/actual': call =>
    (Array.isArray(call.content) ? call.content : [])
      .filter(id => call.backend.people.get(String(id)))
      .map(id => shownStatus(call.backend, Number(id), translatorFor(call))),
  'POST /user/pc/ustate/save': save,
  'POST /user/pc/ustate/switch': call => {
    const id = Number(call.text('stateId'))
    const status = statusesOf(call.backend, call.session.member, translatorFor(call)).find(
      candidate => candidate.id === id,
    )
    setCurrent(call, id, status?.ustateInfo.endTime ?? '')
  },
  'POST /user/pc/ustate/delete': call => {
    const id = Number(call.text('stateId'))
    const [current] = call.backend.records.list(call.session.member, 'currentStatus')
    call.backend.records.remove(call.session.member, 'status', id)
    if (current?.statusId === id) setCurrent(call, 0, '')
  },
  'GET /user/pc/ustate/sync/get': call => {
    const none = { scheduleEnable: false, leaveEnable: false, busiTripEnable: false, outOfficeEnable: false }
    const [saved] = call.backend.records.list(call.session.member, 'statusSync')
    return { ...none, ...saved, id: undefined }
  },
  'POST /user/pc/ustate/sync/save': call => {
    const settings = Object.fromEntries(
      Object.entries(call.fields).filter(
        (entry): entry is [string, boolean] => typeof entry[1] === 'boolean',
      ),
    )
    call.backend.records.replace(call.session.member, 'statusSync', [settings])
  },
}
