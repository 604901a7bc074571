import { KWIMCache } from '../cache'

/** Tells later whether the user is still signed in: what was asked for before must not fill the next user's list. */
export function currentSession(): () => boolean {
  const digests = KWIMCache.getDigestManager()
  const { session } = digests
  return () => digests.session === session
}
