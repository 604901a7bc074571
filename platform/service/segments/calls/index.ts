import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import create from '../schedule/create.js?raw'
import form from '../schedule/form.js?raw'
import page from './page.js?raw'

/** Opens a meeting and lets the clients of those called ring. */
function start(call: Call) {
  const { meetings, people } = call.backend
  const called = call.texts('members').filter(id => people.get(id) && id !== String(call.member))
  if (!called.length) throw new Refusal(400, '请选择要呼叫的同事')
  const seat = meetings.enter(people.get(call.member)!)!
  meetings.call(call.member, seat.room.code, called)
  return { url: `/meeting-sdk/seats/${seat.id}#call` }
}

/** Meetings that are begun or planned in a page. */
export const calls = portal('/sorrel-ec-logger', {
  'GET /oa-meeting/thirdPart/redirectVideoMeetingPage': companyPage('预约会议', form + create),
  'GET /oa-audio/index/create': companyPage('语音会议', page),
  'POST /oa-audio/start': start,
})
