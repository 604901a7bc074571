/*
 * Fetches the user's account with the meeting service and passes it to the callbacks.
 */
import { call } from '../call'
import { type Callbacks, answer, asItIs, refuse } from './answer'

/** The user's account with the meeting service. */
export interface MeetingAccount {
  zak: string
  userId: string
  name?: string
  personalMeetingNo?: string
  isFreePlan?: boolean
  [field: string]: unknown
}

export async function syncZhumuUser(
  options: {
    accessToken?: string
    sessionId?: string
    withPlanId?: boolean
    withZpk?: boolean
  } & Callbacks<MeetingAccount>,
) {
  const { accessToken, sessionId, withPlanId, withZpk } = options
  // Either of the two is enough to identify the user; with neither, nothing is sent.
  if (!accessToken && !sessionId) return refuse(options)
  // A flag that is false becomes undefined and stays out of the query, so `withPlanId: true` alone
  // adds just `withPlanId=true`.
  const request = call.get<MeetingAccount>('/sorrel-ec-minor/rest/mobile/zhumu/sync/user/self', {
    accessToken,
    sessionId,
    withPlanId: withPlanId || undefined,
    withZpk: withZpk || undefined,
  })
  return answer(request, options, asItIs)
}
