import { clientSession } from '#common/clientSession'
import type { RememberedAccount, UserInfo } from '#common/userInfo'

const keysKept = 5

/** Adds a user to the accounts whose face the next login page shows, under each name that he may type. */
export function withAccount(
  accounts: Record<string, RememberedAccount>,
  { photo = '', name = '', member_id: id = '', mobile, email }: UserInfo,
  now: number,
): Record<string, RememberedAccount> {
  const entry = { finalLoginTime: String(now), photo, name, id }
  const names = [mobile, email].filter(typed => typed !== undefined && typed !== '')
  const all: Record<string, RememberedAccount> = {
    ...accounts,
    ...Object.fromEntries(names.map(typed => [typed, entry])),
  }
  const newestFirst = Object.entries(all).sort(
    ([, one], [, other]) => Number(other.finalLoginTime) - Number(one.finalLoginTime),
  )
  return Object.fromEntries(newestFirst.slice(0, keysKept))
}

export function setAvatarInfo(user: UserInfo) {
  clientSession.avatarInfo(withAccount(clientSession.avatarInfo() ?? {}, user, Date.now()))
}
