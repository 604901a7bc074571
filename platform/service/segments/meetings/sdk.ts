/*
 * Answers in place of the meeting provider, so that the client's meeting functions work against
 * the local service. Actions such as joining or casting check the token, let `backend.meetings`
 * make a seat, and reply with a result code and the address of that seat's page. The page then
 * works through the `/seats/:seat` routes, which know the member by the seat alone and need no
 * token. Failures of the provider's actions are codes in an ordinary reply, while the seat routes
 * throw a `Refusal`.
 */
import type { Member } from '../../account/people'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, bare, open } from '../../http/routes'
import type { Seat } from '../../meetings/rooms'
import { page } from '../../pages/companyPage'
import { languageOf } from '../../pages/language'
import { castPage, roomPage } from './roomPage'

/** The one room in the sample company that shows other people's screens. */
const castRoom = { rooms_code: 'XINGHE', rooms_name: '天狼星会议室' }
const screenCast = { show: '1', decode: '12', start: '13', find: '15' }
/**
 * Blanks around the code and its case do not matter: ` xinghe ` is accepted too.
 */
const isCastRoom = (code: string) => code.trim().toUpperCase() === castRoom.rooms_code

/**
 * Gives undefined both for a token without a member and for a member who is not among the people,
 * so callers need one check.
 */
const signedIn = ({ backend, fields }: Call): Member | undefined => {
  const id = backend.sessions.imMember(String(fields.token ?? ''))
  return id === undefined ? undefined : backend.people.get(id)
}

function seatOf({ backend, params }: Call): Seat {
  const seat = backend.meetings.seat(params.seat ?? '')
  // The last 404 is passed besides the refusal's own code.
  if (!seat) throw new Refusal(404, '会议不存在或已结束', undefined, 404)
  return seat
}

const pageOf = ({ backend }: Call, { id }: Seat) => `${backend.url}/meeting-sdk/seats/${id}`

/** With the page that shows the meeting. */
function joined(call: Call, seat: Seat | undefined) {
  // `enter` may find no meeting for the code; that becomes a result code for the client, not a
  // thrown refusal.
  if (!seat) return { func: 'OnJoinMeeting', code: '-1046', msg: '会议不存在或已结束' }
  const { room } = seat
  const param = {
    meeting_code: room.code,
    meeting_id: room.id,
    meeting_url: call.backend.meetings.addressOf(room),
    password: '',
  }
  return { func: 'OnJoinMeeting', code: '0', param, seat: pageOf(call, seat) }
}

const enter = (code?: (call: Call) => string) =>
  open(call => {
    const member = signedIn(call)
    if (!member) return { func: 'OnJoinMeeting', code: '-1006', msg: '未登录' }
    // Without `code`, as for a quick meeting, `enter` of the meetings gets undefined; joining
    // passes the digits of `meeting_code`, so `123 456` arrives as `123456`.
    return joined(call, call.backend.meetings.enter(member, code?.(call)))
  })

const result = (action: string, code: string, msg: object) => ({
  func: 'OnActionResult',
  code,
  param: { action_type: action },
  msg,
})

const authorisation = open(call => {
  const say = (message: object) => `korvane.sendToWindow(${JSON.stringify(message)})`
  // The result has to be sent before the window is told to close. The script stands in an
  // attribute with single quotes, which works because JSON uses double ones; an apostrophe in a
  // message would end the attribute.
  const isHim = `${say({ type: 'tencentAuthResultBridge', result: true })};${say({ type: 'close' })}`
  return page(
    call,
    '安全验证',
    t => `<p>${t('确认是您本人。')}</p><button onclick='${isHim}'>${t('验证')}</button>`,
  )
})

/** Begins a cast when there is a room to show it, or one will be named. */
const cast = (action: string, receiverFor: (call: Call) => string | undefined) =>
  open(call => {
    const member = signedIn(call)
    const receiver = receiverFor(call)
    if (!member) return result(action, '-1006', { description: '未登录' })
    // Undefined and an empty string mean different things here: undefined is a wrong code and ends
    // the cast, while an empty string begins one whose room the member names on the page
    // afterwards. A test for falsiness would refuse the second case.
    if (receiver === undefined) return result(action, '-1043', { description: '投屏码错误' })
    const seat = call.backend.meetings.cast(member, receiver)
    return { ...result(action, '0', castRoom), seat: pageOf(call, seat) }
  })

const routes: Routes = {
  'POST /Login': open(call =>
    signedIn(call) ? { func: 'OnLogin', code: '0' } : { func: 'OnLogin', code: '-1006', msg: '未登录' },
  ),
  'POST /QuickMeeting': enter(),
  'POST /JoinMeetingByJSON': enter(call => call.text('meeting_code').replace(/\D/g, '')),
  'POST /ParseMeetingInfoUrl': open(call => {
    // Accepts just links of the form that this portal serves, for example
    // `/meeting-sdk/meeting/123456`, and gives `123456`.
    const code = /\/meeting-sdk\/meeting\/(\d+)/.exec(call.text('url'))?.[1]
    return code
      ? { func: 'OnParseMeetingInfoUrl', code: '0', msg: { meeting_code: code } }
      : { func: 'OnParseMeetingInfoUrl', code: '-1046', msg: '无法识别会议链接' }
  }),
  'POST /StartScreenCast': cast(screenCast.start, call =>
    isCastRoom(call.text('rooms_code')) ? castRoom.rooms_name : undefined,
  ),
  /** The member names the room there. */
  'POST /ShowScreenCastView': cast(screenCast.show, () => ''),
  'POST /DecodeUltrasoundScreenCastCode': open(() =>
    result(screenCast.decode, '-1039', { description: '未发现超声波投屏码' }),
  ),
  'POST /DiscoverNearScreenCastCode': open(({ fields }) =>
    result(screenCast.find, '0', { rooms_list: fields.start ? [castRoom] : [], scan_state: 0 }),
  ),

  'GET /seats/:seat': open(call => {
    const seat = seatOf(call)
    const language = languageOf(call, seat.member.id)
    // `receiver` is undefined for a meeting. A cast that still waits for its room has an empty
    // string and must get the cast page.
    return seat.room.receiver === undefined ? roomPage(seat, language) : castPage(seat, language)
  }),
  'GET /seats/:seat/state': open(call =>
    call.backend.meetings.look(seatOf(call), Number(call.query.known ?? -1)),
  ),
  'POST /seats/:seat/leave': open(call => call.backend.meetings.leave(seatOf(call))),
  'POST /seats/:seat/cast': open(call => {
    // The code is checked before the seat is looked up, so a wrong code is reported even for a
    // seat that is gone.
    if (!isCastRoom(call.text('code'))) throw new Refusal(1, '投屏码错误')
    call.backend.meetings.castTo(seatOf(call), castRoom.rooms_name)
  }),
  'POST /seats/:seat/invite': open(call => call.backend.meetings.invite(seatOf(call))),

  'GET /meeting/:code': open(call => {
    // Going through a number keeps the raw path out of the markup; it also drops leading zeros, so
    // `0123` is shown as `123`.
    const code = String(Number(call.params.code))
    return page(call, '视频会议', t => `<p>${t('请在客户端的“加入会议”中输入会议号 {code}。', { code })}</p>`)
  }),
  'GET /guide': open(call =>
    page(call, '视频会议', t => `<p>${t('贵公司尚未开通视频会议，请联系管理员。')}</p>`),
  ),
  'GET /authorise': authorisation,
}

/** What the servers of the meeting provider would answer: each reply is what its program then tells the client. */
export const meetingSdk = bare('/meeting-sdk', routes)
