import type { Received } from './call'
import { Reply } from './reply'

const headersOf = (type: string): Record<string, string> => ({
  'Content-Type': type,
  'Accept-Ranges': 'bytes',
  // what a member uploaded must not run as a page of the service
  'X-Content-Type-Options': 'nosniff',
  'Content-Security-Policy': 'sandbox',
  'Cache-Control': 'private, max-age=31536000, immutable',
})

/** A file, or the part of it that the request asks for: a broken download goes on where it was. */
export function fileReply(
  { headers }: Received,
  data: Buffer,
  type: string,
  more: Record<string, string> = {},
): Reply {
  const all = { ...headersOf(type), ...more }
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(headers.range ?? '') ?? []
  // the part that the client has may be of another version
  const hasOther = headers['if-range'] !== undefined && headers['if-range'] !== more.ETag
  if (hasOther || (!from && !to)) return new Reply(200, data, all)
  const start = from ? Number(from) : Math.max(0, data.length - Number(to))
  const end = from && to ? Math.min(Number(to) + 1, data.length) : data.length
  if (start >= end) return new Reply(416, '', { 'Content-Range': `bytes */${data.length}` })
  return new Reply(206, data.subarray(start, end), {
    ...all,
    'Content-Range': `bytes ${start}-${end - 1}/${data.length}`,
  })
}
