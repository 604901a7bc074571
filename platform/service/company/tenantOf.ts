import type { Call } from '../http/call'
import { spaces } from './people'

/** The company itself, and the partner whose members come from it. */
export const [ownTenant, partnerTenant] = spaces.map(({ tenant }) => tenant) as [string, string]

/**
 * The company for which the member works at the moment: the one that his client names, else that of his session. Who is
 * not signed in reads what the company itself publishes.
 */
export function tenantOf({ backend, received }: Call): string {
  const session = backend.sessions.seek(received)
  const own = session ? backend.people.spacesOf(session.member) : []
  const named = own.find(({ tenant }) => tenant === received.headers.tenantid)
  return (named ?? own.find(({ id }) => id === session?.space) ?? own[0])?.tenant ?? ownTenant
}
