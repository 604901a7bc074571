import { type MeetingRequest, type TencentCallback } from '#constant/meetings'
import { type Attributes, type Push } from '../records'
import { action } from './action'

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
  /** The provider reports that the user is in a meeting, or has left it: programs that asked for that are told. */
  resolveCliMeetingFromJoin: action<Attributes>(),
  resolveCliMeetingFromLeave: action(),
}
