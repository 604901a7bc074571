import type { Call } from '../../http/call'
import { Refusal, json } from '../../http/reply'
import type { Routes, Segment } from '../../http/routes'

/** The member whose IM token a request carries. */
export function readerOf(call: Call): string {
  const header = call.received.headers.authorization ?? ''
  const member = call.backend.sessions.imMember(header || call.text('token'))
  if (member === undefined) throw new Refusal(401, '未授权', undefined, 401)
  return String(member)
}

/** Where the path, or the query, names a member, it must be the one who asks. */
function guard(call: Call) {
  const reader = readerOf(call)
  const named = call.params.me ?? call.query.userid
  if (named !== undefined && call.backend.messenger.addresses.id(named) !== reader) {
    throw new Refusal(401, '未授权', undefined, 401)
  }
}

/** Requests of the IM services: replies are bare, errors are HTTP errors. */
export const imSegment = (prefix: string, ...routes: Routes[]): Segment => ({
  prefix,
  routes: Object.assign({}, ...routes) as Routes,
  guard,
  answer: data => json(data ?? {}),
  refuse: ({ code, message, data, status }) => json({ code, message, data }, status === 200 ? 400 : status),
})
