import { clientSession } from '#common/clientSession'
import type { RememberedAccount, UserInfo } from '#common/userInfo'

const keysKept = 5

const newestFirst = (accounts: Record<string, RememberedAccount>) =>
  Object.entries(accounts).sort(
    ([, one], [, other]) => Number(other.finalLoginTime) - Number(one.finalLoginTime),
  )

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
  return Object.fromEntries(newestFirst(all).slice(0, keysKept))
}

/** Of whoever signed in last on this computer. */
export const newestAccount = (): RememberedAccount | undefined =>
  newestFirst(clientSession.avatarInfo() ?? {})[0]?.[1]

export function setAvatarInfo(user: UserInfo) {
  clientSession.avatarInfo(withAccount(clientSession.avatarInfo() ?? {}, user, Date.now()))
}
