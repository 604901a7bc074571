/*
 * Answers invitations to schedules and shared calendars and asks which of them are still pending.
 * The four answering functions check `scheduleId`, send through `post` and report through `tell`,
 * which calls `success` without data. The two pending queries come from one factory and use
 * `answer` instead, because their callers need the states.
 */
import { fromJson } from '#common/json'
import { call } from '../call'
import { type ServiceError, isError } from '../serviceError'
import { type Callbacks, answer, refuse, run } from './answer'

interface Failure {
  msg: string
  code: string | number
}

interface ScheduleAnswer extends Callbacks<void, Failure> {
  scheduleId?: string
  token?: string
}

const schedule = '/sorrel-ec-schedule/api'

/**
 * Adds `v=1` to each request; an empty token is left out of the query.
 */
const post = (path: string, body: object, token?: string) =>
  call.post(`${schedule}/${path}`, body, { params: { v: 1, accessToken: token || undefined } })

async function tell(request: Promise<unknown>, { success, error }: Callbacks<void, Failure>) {
  const reply = await request
  // Reduces a service error to its message and code, the two values these callers read.
  run(() => (isError(reply) ? error?.({ msg: reply.msg, code: reply.code }) : success?.()))
}

export async function acceptScheduleInvite(options: ScheduleAnswer & { businessIds?: string[] }) {
  const { scheduleId, businessIds, token } = options
  if (!scheduleId) return refuse(options)
  return tell(post('v2/schedule/invite/accept', { scheduleIds: [scheduleId], businessIds }, token), options)
}

export async function rejectScheduleInvite(
  options: ScheduleAnswer & { businessId?: string; rejectReason?: string },
) {
  const { scheduleId, businessId, rejectReason, token } = options
  if (!scheduleId) return refuse(options)
  // The service takes lists, so a single id is wrapped: 'b' becomes ['b']. Without one the field
  // is left out.
  const body = {
    scheduleIds: [scheduleId],
    rejectReason,
    businessIds: businessId ? [businessId] : undefined,
  }
  return tell(post('v2/schedule/invite/reject', body, token), options)
}

/** Its callers show no reason. */
export async function agreeCalendarShare({ error, ...options }: ScheduleAnswer) {
  // Drops the arguments of `error`, both for a failed request and for a refused call.
  const callbacks = { ...options, error: () => error?.() }
  if (!options.scheduleId) return refuse(callbacks)
  // The service knows the same id as `shareId`.
  return tell(post('v1/share/agree', { shareId: options.scheduleId }, options.token), callbacks)
}

export async function refuseCalendarShare(options: ScheduleAnswer) {
  if (!options.scheduleId) return refuse(options)
  return tell(post('v1/share/refuse', { shareId: options.scheduleId }, options.token), options)
}

/**
 * Keyed by the ids asked for, such as `{ x: { pending: 0 } }`. An answer without `operationRes`
 * gives an empty record.
 */
type PendingStates = Record<string, { pending: number }>

/** Which invitations still wait for an answer. `sidList` is a JSON text of ids. */
const pendingStates =
  (kind: 'invite/schedule' | 'share/calendar') =>
  ({
    sidList,
    memberId,
    token,
    ...callbacks
  }: { sidList: string; memberId?: string; token?: string } & Callbacks<PendingStates>) =>
    answer(
      post(
        `v1/schedule/status/${kind}/operation/pending`,
        { pendingIds: fromJson(sidList) ?? [], memberId },
        token,
      ) as Promise<{ operationRes?: PendingStates } | ServiceError>,
      callbacks,
      reply => reply?.operationRes ?? {},
    )

/**
 * The two queries differ in one part of the path; for both, a `sidList` of '["x"]' is sent as the
 * list ['x'].
 */
export const getInviteOperationPending = pendingStates('invite/schedule')
export const getShareOperationPending = pendingStates('share/calendar')
