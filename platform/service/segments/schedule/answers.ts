import type { Backend } from '../../backend'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { withdrawCards } from './cards'

/** How a member has answered an invitation: 1 accepted, 2 refused, 0 not yet. */
export const answerOf = ({ records }: Backend, member: number, id: string): 0 | 1 | 2 =>
  records.list(member, 'invitation').findLast(({ sid }) => sid === id)?.pending ?? 0

/** Invitations without a number come from elsewhere. */
function isOff({ backend, member }: Call, sid: string) {
  return /^\d+$/.test(sid) && !backend.appointments.get(sid)?.members.includes(member)
}

const answered = (pending: 1 | 2) => (call: Call) => {
  const { backend, member } = call
  const ids = [...call.texts('scheduleIds'), call.text('shareId')].filter(Boolean)
  if (ids.some(sid => isOff(call, sid))) throw new Refusal(404, '该日程不存在或已取消')
  for (const sid of ids) {
    backend.records.add(member, 'invitation', { sid, pending })
    // the cards of his other devices have been answered with it
    withdrawCards(backend, member, sid)
  }
  return {}
}

const states = (call: Call) => ({
  operationRes: Object.fromEntries(
    call.texts('pendingIds').map(id => [id, { pending: answerOf(call.backend, call.member, id) }]),
  ),
})

export const answerRoutes: Routes = {
  'POST /api/v2/schedule/invite/accept': answered(1),
  'POST /api/v2/schedule/invite/reject': answered(2),
  'POST /api/v1/share/agree': answered(1),
  'POST /api/v1/share/refuse': answered(2),
  'POST /api/v1/schedule/status/invite/schedule/operation/pending': states,
  'POST /api/v1/schedule/status/share/calendar/operation/pending': states,
}
