import type { UserInfo } from '#common/userInfo'
import { noAnswer } from './failure'
import { currentHooks } from './hooks'
import { TransportFailure } from './transport'

/** Here ask those who are on their way in, or out. */
const door = '/sorrel-ec-base/login/'

/**
 * A member who comes back has the tokens of his last session until the service lets him in again, and nobody knows those
 * any more. Whatever is asked for him meanwhile waits here, and fails like any request when the service does not answer.
 */
export async function letIn(address: string): Promise<void> {
  const admission = address.startsWith(door) ? undefined : currentHooks()?.admission?.()
  if (!admission || (await admission)) return
  throw noAnswer(new TransportFailure('ERR_NETWORK', 'Network Error'), { url: address, method: '' })
}

const tokenNames = ['token', 'sign', 'vlt_access_token'] as const

/** Tokens of the last session, with those that the service gave for them. */
const renewed = new Map<string, string>()

export function renewTokens(last: UserInfo, present: UserInfo): void {
  for (const name of tokenNames) {
    const [before, now] = [last[name], present[name]]
    if (before && now && before !== now) renewed.set(before, now)
  }
}

/** A text that was put together before the member was let in, with his tokens of now. */
export const withPresentTokens = (text: string): string =>
  [...renewed].reduce((result, [before, now]) => result.replaceAll(before, now), text)

/** The same for the fields of a request. Lists and files hold no tokens. */
export function fieldsOfNow<Fields extends object>(fields: Fields): Fields {
  if (!renewed.size || Object.getPrototypeOf(fields) !== Object.prototype) return fields
  const present = Object.entries(fields).map(([name, value]) => [
    name,
    typeof value === 'string' ? withPresentTokens(value) : value,
  ])
  return Object.fromEntries(present) as Fields
}
