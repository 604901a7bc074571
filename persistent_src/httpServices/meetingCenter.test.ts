import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { MeetingInviteType } from '#common/constants'
import { init } from './hooks'
import { meetingCenter } from './meetingCenter'
import { describeRequests, startService } from './testing/registryTable'

const other = { tenant: 'other' }
const tenantId = 'other'
const video = '/sorrel-ec-logger/meeting/video'
const answer = { tenantId, meetingId: 'm', result: 1 as const }
const card = { tenantId, meetingCode: '123', joinUrl: '', imGroups: [], invitees: ['u7'] }
const received = {
  memberId: '1001',
  senderId: '7',
  meetingId: 'm',
  senderType: 'personal' as const,
  meetingType: 1,
}
const started = { tenantId, inviteType: MeetingInviteType.START_MEETING, meeting_code: '123' }

describe('requests', () =>
  describeRequests(meetingCenter, {
    getMeetingConfig: [[{ tenantId }], `GET ${video}/queryMeetingConfig?currentTenantId=other`, other],
    getMeetingToken: [[{ tenantId }], `GET ${video}/getToken?currentTenantId=other`, other],
    joinMeeting: [
      [{ tenantId, meetingCode: '123' }],
      `POST ${video}/join`,
      { ...other, body: { meetingCode: '123' } },
    ],
    getMeetingAuth: [[{ tenantId }], `GET ${video}/authority/check?tenantId=other`, other],
    personalMeetingConfig: [[{ tenantId }], `GET ${video}/person/queryConfig`, other],
    responseMeetingCall: [[answer], `POST ${video}/invite/response`, { ...other, body: answer }],
    sendInviteCard: [[card], `POST ${video}/sendCard`, { ...other, body: card }],
    afterCreateCall: [
      [{ ...started, chatType: 'groupchat', chatId: 'g', chatName: 'Team' }],
      `POST ${video}/afterCreate`,
      {
        ...other,
        body: {
          meetingCode: '123',
          isPersonMeeting: false,
          imGroups: [{ imGroupId: 'g', imGroupName: 'Team' }],
        },
      },
    ],
    meetingReceived: [[received], 'POST /sorrel-ec-link/meeting/pc/received', { body: received }],
  }))

describe('the report of a meeting that began', () => {
  let service: Awaited<ReturnType<typeof startService>>
  beforeAll(async () => void (service = await startService()))
  afterAll(() => service.stop())

  it.each([
    ['joined by somebody else’s code', { inviteType: MeetingInviteType.JOIN_MEETING }],
    ['without a code yet', { meeting_code: '' }],
  ])('is not sent for one %s', async (_, change) => {
    await service.expectRequest(() => meetingCenter.afterCreateCall({ ...started, ...change }), 'nothing')
  })

  it('names the person of a chat, or tells the user that nobody knows him', async () => {
    const toast = vi.fn()
    init({ onTokenExpired: () => {}, toast })
    const inChat = { ...started, inviteType: undefined, personalMeeting: {}, chatType: 'chat', chatId: '7' }
    service.answerWith(() => ({ body: { code: 0, data: { '7': 'u7' } } }))
    await meetingCenter.afterCreateCall(inChat)
    expect(service.requests.at(-1)?.body).toEqual({
      meetingCode: '123',
      isPersonMeeting: true,
      invitees: ['u7'],
    })

    service.say({ code: 5, message: 'refused' })
    service.requests.length = 0
    await meetingCenter.afterCreateCall(inChat)
    expect(service.requests.map(({ path }) => path)).toEqual([
      expect.stringContaining('getVltUserIdsByMemberIds'),
    ])
    expect(toast).toHaveBeenCalledWith('获取LinkvaleID失败')
  })
})
