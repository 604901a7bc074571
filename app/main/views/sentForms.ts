import type { PostBody } from '#constant/records'
import type { LoadOptions, OpenRequest } from '#runtime/types'

/** Of windows that nobody opened after all. */
const mostKept = 5

const bodies = new Map<number, Uint8Array>()
let last = 0

/** What a form sends to the window that it opens, for the page that decides about it: photos would take seconds to pass it. */
export function keepForm({ contentType, body }: NonNullable<OpenRequest['postBody']>): PostBody {
  bodies.set(++last, body)
  for (const id of bodies.keys()) if (id <= last - mostKept) bodies.delete(id)
  return { contentType, kept: last }
}

const formType = 'application/x-www-form-urlencoded'

/** Goes out once. */
export function takeForm({ contentType = formType, data = '', kept }: PostBody): LoadOptions['post'] {
  if (kept === undefined) return { body: Buffer.from(data), contentType }
  const body = bodies.get(kept)
  bodies.delete(kept)
  return body && { body, contentType }
}
