/**
 * Stands in for the meeting provider's program where none is installed, with the calls that the client makes. The
 * local service holds its meetings; a window names who is there. It carries neither sound nor picture.
 */
import { setTimeout as sleep } from 'node:timers/promises'

interface Told {
  func: string
  code: string
  msg?: unknown
  param?: unknown
}
interface Meeting {
  meeting_code: string
  meeting_id: string
  meeting_url: string
  password: string
}
interface Seat {
  address: string
  meeting: Meeting
}
interface SeatState {
  version: number
  hasLeft: boolean
  invitations: number
}

const service = process.env.KORVANE_STAND_INS ?? ''
const unreachable = { code: '-5010', msg: '无法连接会议服务' }
const inMeeting = { code: '-1007', msg: '当前已在会议中' }
const alreadyLoggedIn = '-1012'

let hear = (_record: string) => {}
let token = ''
let isLoggedIn = false
let seat: Seat | undefined
const settings = new Map<string, Record<string, unknown>>()

const tell = (record: Told) => hear(JSON.stringify(record))
const toJson = (text: string) => JSON.parse(text) as Record<string, unknown>
/** The client shows the page, brings it to the front when it is there already, and takes it away without one. */
const showPage = (page: string | null) => void process.send?.({ page })

/** The service answers with what the program would tell. */
async function ask(call: string, func: string, body: object = {}): Promise<Told & { seat?: string }> {
  try {
    const reply = await fetch(`${service}/${call}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ token, ...body }),
    })
    return (await reply.json()) as Told
  } catch {
    return { func, ...unreachable }
  }
}

/** A meeting, or a cast: both last until they are left. */
async function enter(call: string, body?: object, func = 'OnJoinMeeting') {
  if (seat) return tell({ func, ...inMeeting })
  const { seat: address, ...record } = await ask(call, func, body)
  if (address) {
    seat = { address, meeting: record.param as Meeting }
    showPage(address)
    void follow(seat)
  }
  tell(record)
}

/** Nothing when the service does not answer; a meeting that it no longer knows has been left. */
async function look({ address }: Seat, known: number): Promise<SeatState | undefined> {
  try {
    const reply = await fetch(`${address}/state?known=${known}`)
    if (reply.status === 404) return { version: known, hasLeft: true, invitations: 0 }
    return reply.ok ? ((await reply.json()) as SeatState) : undefined
  } catch {
    return undefined
  }
}

async function follow(taken: Seat) {
  let known = -1
  let invitations = 0
  while (seat === taken) {
    const state = await look(taken, known)
    if (!state) {
      await sleep(1000)
      continue
    }
    known = state.version
    if (state.invitations > invitations) {
      invitations = state.invitations
      tell({ func: 'OnInviteMeeting', code: '0', param: taken.meeting })
    }
    if (state.hasLeft && seat === taken) left()
  }
}

function left() {
  seat = undefined
  showPage(null)
  tell({ func: 'OnLeaveMeeting', code: '0' })
}

async function leave() {
  if (!seat) return
  await fetch(`${seat.address}/leave`, { method: 'POST' }).catch(() => {})
  if (seat) left()
}

const answerWith = (call: string, func: string, body?: object) => void ask(call, func, body).then(tell)

export function SetCallback(callback: (record: string) => void): void {
  hear = callback
}
export function InitWemeetSDK(): void {
  tell({ func: 'OnSDKInitializeResult', code: '0' })
}
export function SetNeedShareCallback(): void {}
export function EnableInviteUsersCallback(): void {}

/** The address of the single sign-on, with the user's token at its end. */
export async function Login(address: string): Promise<void> {
  token = new URL(address).searchParams.get('token') ?? ''
  const record = await ask('Login', 'OnLogin')
  const isRepeated = record.code === '0' && isLoggedIn
  isLoggedIn = record.code === '0'
  tell(isRepeated ? { func: 'OnLogin', code: alreadyLoggedIn } : record)
}
export const RefreshSDKToken = (): number => 0

export const QuickMeeting = (): Promise<void> => enter('QuickMeeting')
export const JoinMeetingByJSON = (place: string): Promise<void> => enter('JoinMeetingByJSON', toJson(place))
export function ParseMeetingInfoUrl(url: string): void {
  answerWith('ParseMeetingInfoUrl', 'OnParseMeetingInfoUrl', { url })
}
export const GetCurrentMeetingInfo = (): string =>
  JSON.stringify({ data: JSON.stringify({ is_in_meeting: seat ? 1 : 0, ...seat?.meeting }) })
export function BringInMeetingViewTop(): void {
  if (seat) showPage(seat.address)
}
export const LeaveMeeting = leave

export const ShowScreenCastView = (): Promise<void> => enter('ShowScreenCastView', {}, 'OnActionResult')
export const StartScreenCast = (room: string): Promise<void> =>
  enter('StartScreenCast', toJson(room), 'OnActionResult')
export function DecodeUltrasoundScreenCastCode(): void {
  answerWith('DecodeUltrasoundScreenCastCode', 'OnActionResult')
}
export function DiscoverNearScreenCastCode(options: string): void {
  answerWith('DiscoverNearScreenCastCode', 'OnActionResult', toJson(options))
}

export function ActiveUploadLogs(): void {
  tell({ func: 'OnActiveUploadLogsResult', code: '0', msg: { data: { unique_id: '' } } })
}
export function SetUserConfiguration(key: string, value: string): void {
  settings.set(key, toJson(value))
  tell({ func: 'SetUserConfiguration', code: '0', msg: { config_key: key } })
}
export function GetUserConfiguration(key: string): void {
  tell({ func: 'GetUserConfiguration', code: '0', msg: { config_key: key, ...settings.get(key) } })
}
export const GetSDKVersion = (): string => 'local'

export async function UninitWemeetSDK(): Promise<void> {
  await leave()
  isLoggedIn = false
  tell({ func: 'OnSDKUninitializeResult', code: '0' })
}
