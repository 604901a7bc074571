import type { UserInfo } from '#constant/records'

export type MemberId = string | number | null | undefined

/** 0 is a member's id, an empty text is none. */
const isPresent = (id: MemberId) => id != null && id !== ''

/** What has to happen to the open database when the signed-in member is the one of `userInfo`. */
export function resolveDatabaseAction(currentMemberId: MemberId, userInfo: UserInfo | null | undefined) {
  const nextMemberId = userInfo?.member_id
  if (!isPresent(nextMemberId)) return isPresent(currentMemberId) ? 'close' : 'noop'
  if (!isPresent(currentMemberId)) return 'open'
  return String(currentMemberId) === String(nextMemberId) ? 'noop' : 'switch'
}
