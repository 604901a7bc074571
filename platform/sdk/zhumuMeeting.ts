/**
 * Stands in for the second provider's program, which does all with one call. The local service holds its meetings
 * like those of the first one.
 */
import { GetCurrentMeetingInfo, JoinMeetingByJSON, LeaveMeeting, Login, SetCallback } from './tencentMeeting'

interface Told {
  func: string
  code: string
  param?: { meeting_code?: string }
}
interface Result {
  type: 'AuthResult' | 'SDKError' | 'inviteClick'
  code?: number
  meetingId?: string
}

const [idle, running] = [0, 3]

const results: Partial<Record<string, (told: Told) => Result>> = {
  OnJoinMeeting: ({ code }) =>
    code === '0' ? { type: 'AuthResult', code: 0 } : { type: 'SDKError', code: 1 },
  OnInviteMeeting: ({ param }) => ({ type: 'inviteClick', meetingId: param?.meeting_code }),
}

/** The user's own room opens when he enters it, so starting is joining. */
export async function initAndStart(
  { userZAK, meetingNum }: { userZAK: string; meetingNum: number },
  callback: (result: Result) => void,
): Promise<void> {
  SetCallback(text => {
    const told = JSON.parse(text) as Told
    const result = results[told.func]?.(told)
    if (result) callback(result)
  })
  await Login(`zhumu:?token=${userZAK}`)
  await JoinMeetingByJSON(JSON.stringify({ meeting_code: String(meetingNum) }))
}

export const closeMeeting = (): Promise<void> => LeaveMeeting()

export function getMeetingStatus(): number {
  const { data } = JSON.parse(GetCurrentMeetingInfo()) as { data: string }
  return (JSON.parse(data) as { is_in_meeting: number }).is_in_meeting ? running : idle
}
