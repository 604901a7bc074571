import { vuexBridge } from '#common/vuexBridge'
import { serviceApi } from '#http'
import { insist, whileRinging } from '#http/insist'

/** What the service hears of a call. */
export const CallAnswer = { accepted: 1, declined: 2, busy: 3 } as const

/** Unheard, the caller would be told that nobody was there. */
export function answerCall(meetingId: string, result: (typeof CallAnswer)[keyof typeof CallAnswer]) {
  const tenantId = vuexBridge.getTenantId()
  const tell = () => serviceApi.meetingCenter.responseMeetingCall({ tenantId, meetingId, result })
  void insist(tell, whileRinging)
}
