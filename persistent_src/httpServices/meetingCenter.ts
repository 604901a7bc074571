import { MeetingInviteType } from '#common/constants'
import { lang } from '#common/language'
import { call } from './call'
import { getVltIdsByMemberIds } from './callbacks/memberIds'
import { currentHooks } from './hooks'
import type { TenantScope } from './requestParts'

/** Types of meetings are those of `MeetingType`. */
export interface MeetingConfig {
  tenant?: { supportTypes?: number[]; grey?: number }
  user?: {
    supportTypes?: number[]
    defaultType?: number
    /** 0: no phone is bound. */
    phoneStatus?: number
    accountType?: number
    usingPersonalMeetingCode?: boolean | number
  }
  global?: { pages?: { guideUrl?: string; authUrl?: string } }
}

export interface MeetingToken {
  sdkId: string
  sdkToken: string
  ssoURL: string
  idToken: string
}

export interface MeetingGroup {
  imGroupId?: string
  imGroupName?: string
}

export interface MeetingInvitation extends TenantScope {
  meetingCode: string
  joinUrl: string
  imGroups: MeetingGroup[]
  /** Ids of the unified identity. */
  invitees: string[]
  meetingId?: string
}

/** A meeting that has begun, and the chat that it was started from. */
export interface StartedMeeting extends TenantScope {
  inviteType?: number
  personalMeeting?: unknown
  meeting_code?: string
  chatId?: string
  chatName?: string
  chatType?: string
  vltUserId?: string
}

/** Who belongs to the chat; nothing when the service does not know the person. */
async function participantsOf({ chatType, chatId = '', chatName, vltUserId }: StartedMeeting) {
  if (chatType === 'groupchat') return { imGroups: [{ imGroupId: chatId, imGroupName: chatName }] }
  if (chatType !== 'chat') return {}
  const invitee = vltUserId || (await getVltIdsByMemberIds([chatId]))[chatId]
  return invitee ? { invitees: [invitee] } : undefined
}

export const meetingCenter = {
  getMeetingConfig: ({ tenantId }: TenantScope) =>
    call.get<MeetingConfig>(
      '/sorrel-ec-logger/meeting/video/queryMeetingConfig',
      { currentTenantId: tenantId },
      { tenantId },
    ),

  getMeetingToken: ({ tenantId }: TenantScope) =>
    call.get<{ token: MeetingToken }>(
      '/sorrel-ec-logger/meeting/video/getToken',
      { currentTenantId: tenantId },
      { tenantId },
    ),

  joinMeeting: ({ tenantId, meetingCode }: TenantScope & { meetingCode: string }) =>
    call.post('/sorrel-ec-logger/meeting/video/join', { meetingCode }, { tenantId }),

  getMeetingAuth: ({ tenantId }: TenantScope) =>
    call.get<boolean>(
      '/sorrel-ec-logger/meeting/video/authority/check',
      { tenantId: tenantId || undefined },
      { tenantId },
    ),

  /** The user's own meeting room. */
  personalMeetingConfig: ({ tenantId }: TenantScope) =>
    call.get<{ meetingCode?: string; [field: string]: unknown }>(
      '/sorrel-ec-logger/meeting/video/person/queryConfig',
      {},
      { tenantId },
    ),

  /** `result` 1 accepts, 2 declines, 3 says that the user is busy. */
  responseMeetingCall: (body: TenantScope & { meetingId: string; result: 1 | 2 | 3 }) =>
    call.post('/sorrel-ec-logger/meeting/video/invite/response', body, { tenantId: body.tenantId }),

  sendInviteCard: (body: MeetingInvitation) =>
    call.post('/sorrel-ec-logger/meeting/video/sendCard', body, { tenantId: body.tenantId }),

  /** Tells the service in which chat a meeting has begun. Nobody needs to hear of one that was joined. */
  async afterCreateCall(meeting: StartedMeeting) {
    const { inviteType, personalMeeting, meeting_code: meetingCode, tenantId } = meeting
    const isOwn = inviteType === MeetingInviteType.START_MEETING || Boolean(personalMeeting)
    if (!isOwn || !meetingCode) return undefined
    const participants = await participantsOf(meeting)
    if (!participants) return currentHooks()?.toast(lang('获取LinkvaleID失败'))
    return call.post(
      '/sorrel-ec-logger/meeting/video/afterCreate',
      { meetingCode, isPersonMeeting: Boolean(personalMeeting), ...participants },
      { tenantId },
    )
  },

  meetingReceived: (body: {
    memberId?: string
    senderId: string
    meetingId: string
    senderType: 'group' | 'personal'
    meetingType: number | string
  }) => call.post('/sorrel-ec-link/meeting/pc/received', body),
}
