/*
 * Translates member ids into unified ids, asking the service only for those that the known records
 * lack and storing what it learns there.
 */
import { call } from '../call'
import { knownRecords } from '../knownRecords'
import { filled } from '../requestParts'
import { isError } from '../serviceError'

/** Member → id of the unified identity. Those that nobody knows are missing. */
export async function getVltIdsByMemberIds(memberIds: string[]): Promise<Record<string, string>> {
  const { findVltUserId, keepVltUserIds } = knownRecords()
  const known: Record<string, string> = {}
  for (const id of memberIds) {
    const vltUserId = findVltUserId(id)
    if (vltUserId) known[id] = vltUserId
  }
  // Empty ids are dropped here, so they neither reach the service nor cause a request.
  const unknown = memberIds.filter(id => id && !known[id])
  if (!unknown.length) return known
  const reply = await call.post<Record<string, string | null>>(
    '/sorrel-ec-base/user/mobile/member/getVltUserIdsByMemberIds',
    { memberIds: unknown },
  )
  // A failure isn't reported: the caller gets what was known before.
  if (isError(reply) || !reply) return known
  // Takes out ids answered with null, so they aren't kept and will be asked for again.
  const found = filled(reply) as Record<string, string>
  keepVltUserIds(found)
  return { ...known, ...found }
}
