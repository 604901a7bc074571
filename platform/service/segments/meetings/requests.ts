/*
 * Answers the client's own requests about video meetings: its configuration, its tokens, whether a
 * meeting can be joined, and the invitations to it. The handlers bring the meeting's code and the
 * invited people into one form, then pass them to `backend.meetings`; invitation cards go out as
 * ordinary chat messages through the messenger. A second portal describes the member's account
 * with the other provider, using the same personal code.
 */
import { type Call, listOfTexts } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, portal } from '../../http/routes'

const providers = { zhumu: 0, tencent: 1 }
const both = [providers.tencent, providers.zhumu]
const refusals = { 2: 'Refuse', 3: 'Busy' } as const

/** A number with signs between its digits, or the link of a meeting. */
function digitsOf(call: Call) {
  // A link gives the digits after `/meeting/`; anything else loses whatever is not a digit. So
  // `123-456-789` becomes `123456789`, and a link ending in `/meeting/123456?x=1` gives `123456`,
  // without the digit of the query.
  const given = call.text('meetingCode')
  return /\/meeting\/(\d+)/.exec(given)?.[1] ?? given.replace(/\D/g, '')
}
/** People are named by their ids of the unified identity. */
const invited = (call: Call) => call.texts('invitees').map(id => id.replace(/^u/, ''))
/**
 * Anything but an array counts as no groups, and an entry that is null does not throw.
 */
const groupsOf = ({ fields }: Call) =>
  Array.isArray(fields.imGroups)
    ? listOfTexts(fields.imGroups.map((group: { imGroupId?: string } | null) => group?.imGroupId))
    : []

function sendCards(call: Call, people: string[], groups: string[]) {
  const { messenger, meetings, people: members } = call.backend
  const senderName = members.get(call.member)?.name ?? ''
  const code = digitsOf(call)
  const title = `${senderName}邀请您参加视频会议`
  const customData = {
    meetingId: code,
    senderName,
    joinUrl: call.text('joinUrl') || meetings.addressOf({ code }),
    title,
  }
  // The card is JSON within JSON: `extend` is already a string when it is put into `content`, so
  // the reader parses twice. Sending it as a plain object would change what the client receives.
  const extend = JSON.stringify({ extend_type: 'tencentMeeting', title, customData, webUrl: '' })
  const content = JSON.stringify({ content: title, extend })
  const post = (to: string, type: 'chat' | 'groupchat') =>
    messenger.post({ from: String(call.member), to, type, contentType: 2, content })
  for (const person of people) post(person, 'chat')
  // Groups arrive by id and are turned into messenger addresses; people are posted to by the id as
  // it stands.
  for (const group of groups) post(messenger.addresses.id(group), 'groupchat')
}

const routes: Routes = {
  'GET /queryMeetingConfig': () => ({
    tenant: { supportTypes: both, grey: 1 },
    user: {
      supportTypes: both,
      defaultType: providers.tencent,
      phoneStatus: 1,
      accountType: 'free',
      usingPersonalMeetingCode: 0,
    },
    global: { pages: { guideUrl: '/meeting-sdk/guide', authUrl: '/meeting-sdk/authorise' } },
  }),
  'GET /getToken': ({ backend, member }) => ({
    token: {
      sdkId: 'korvane',
      sdkToken: 'local',
      ssoURL: `${backend.url}/meeting-sdk/sign-in?token=`,
      idToken: backend.sessions.issueImToken(member).token,
    },
  }),
  'GET /authority/check': () => true,
  'GET /person/queryConfig': ({ backend, member }) => ({
    meetingCode: backend.meetings.personalCode(member),
  }),
  'POST /join': call => {
    if (!call.backend.meetings.exists(digitsOf(call))) throw new Refusal(1, '会议不存在或已结束')
    return {}
  },
  'POST /invite/response': call => {
    // A result of 2 is passed on as `Refuse` and 3 as `Busy`; any other number finds no entry, so
    // `answer` gets undefined as the reason.
    const result = Number(call.text('result')) as keyof typeof refusals
    call.backend.meetings.answer(call.text('meetingId'), String(call.member), refusals[result])
    return {}
  },
  /** A chat's other side is called; a group finds the invitation among its messages. */
  'POST /afterCreate': call => {
    call.backend.meetings.call(call.member, digitsOf(call), invited(call))
    // No people are passed, so the card goes to the groups alone; the invited people are reached
    // by `call` just before.
    sendCards(call, [], groupsOf(call))
    return {}
  },
  'POST /sendCard': call => {
    call.backend.meetings.expect(digitsOf(call), invited(call))
    sendCards(call, invited(call), groupsOf(call))
    return {}
  },
}

export const meetings = portal('/sorrel-ec-logger/meeting/video', routes)

/** The user's account with the second provider. */
export const meetingAccounts = portal('/sorrel-ec-minor/rest/mobile/zhumu', {
  'GET /sync/user/self': ({ backend, member }) => ({
    zak: backend.sessions.issueImToken(member).token,
    userId: `zm${member}`,
    name: backend.people.get(member)?.name,
    personalMeetingNo: backend.meetings.personalCode(member),
    isFreePlan: true,
  }),
})
