import { type MeetingSource, type MeetingType } from '../constants'
import { type Attributes, type Conversation, type Push } from '../records'
import { action, work } from './action'

/** At one of the providers of meetings: starts or joins a meeting, or casts this screen to a room. */
export interface MeetingRequest {
  /** Left out, the flow chooses the provider. */
  openType?: (typeof MeetingType)[keyof typeof MeetingType]
  tenantId?: string
  inviteType: number | string
  meetingCode?: number | string
  joinUrl?: string
  roomsCode?: string
  /** Where it was asked for. */
  source?: (typeof MeetingSource)[keyof typeof MeetingSource]
}

export const meetingsActions = {
  startVideoMeeting: action<MeetingRequest>(),
  /** Lets the user choose between the kinds of meetings. */
  openMeetingChooser: action<Pick<MeetingRequest, 'inviteType' | 'source'> & { chat?: Conversation }>(),
  inviteMember: action<Attributes>(),
  /** Somebody calls the user into a meeting, or no longer. */
  handleMeetingDesktopMessage: work<Push>(),
  sendZhumuCard: work<Attributes>(),
  tencentMeetingCallback: work<Attributes>(),
  /** The provider reports that the user is in a meeting, or has left it: programs that asked for that are told. */
  resolveCliMeetingFromJoin: work<Attributes>(),
  resolveCliMeetingFromLeave: work(),
}
