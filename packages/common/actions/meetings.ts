import type { MeetingRequest, TencentCallback } from '#constant/meetings'
import type { Attributes, Push } from '../records'
import { action } from './action'

/** A cast of this screen. Without a code the user enters one. */
export interface CastOptions {
  code?: string
  isAuto?: boolean | number
  isTip?: boolean | number
  requestId?: string
}

export const meetingsActions = {
  /** `false`: nothing begins now, and another try may help. */
  startVideoMeeting: action<MeetingRequest, boolean | void>(),
  /** Lets the user choose between the kinds of meetings. */
  openMeetingChooser: action<MeetingRequest>(),
  /** Whether a tenant holds meetings, the user's own when left out. */
  hasMeetingAuth: action<string | undefined, boolean>(),
  /** Soon a meeting may begin: gets the provider's program ready. */
  preInitTencentSdk: action<{ tenantId?: string }>(),
  inviteMember: action<Attributes>(),
  /** Somebody calls the user into a meeting, or no longer. */
  handleMeetingDesktopMessage: action<Push>(),
  sendZhumuCard: action<Attributes>(),
  tencentMeetingCallback: action<TencentCallback>(),
  startBjCast: action<CastOptions>(),
  /** Whether this tenant's members may cast to the meeting provider's rooms. */
  isTencentCastSupported: action<string, boolean>(),
}
