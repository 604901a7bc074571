import { KWIMCache } from './cache'

/** Tells later whether the user is still signed in: what was asked for before must not fill the next user's list. */
export function currentSession(): () => boolean {
  const digests = KWIMCache.getDigestManager()
  const { session } = digests
  return () => digests.session === session
}

/** A callback for an answer that is of no use to the next user. */
export function inSession<Values extends unknown[]>(run: (...values: Values) => void) {
  const isCurrent = currentSession()
  return (...values: Values): void => {
    if (isCurrent()) run(...values)
  }
}
