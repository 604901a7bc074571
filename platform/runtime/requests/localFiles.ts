import { open } from 'node:fs/promises'
import { extname } from 'node:path'
import { filePath } from '#runtime/messages/messageForm'
import { mediaType } from '#runtime/requests/mediaType'

/** Each part of the path by itself, so that its separators stay what they are. */
export const fileAddress = (origin: string, path: string) =>
  `${origin}${filePath}${path.split('/').map(encodeURIComponent).join('/')}`

/** Media elements ask on; so much at once keeps the shell's memory small and the first picture quick. */
export const largestPart = 4 * 1024 * 1024

/** 'bytes=100-' and 'bytes=100-200'; other forms count as the whole file. */
function readRange(range: string | undefined, size: number) {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? []
  if (first === undefined) return undefined
  const start = Number(first)
  return { start, end: Math.min(last ? Number(last) : size - 1, size - 1, start + largestPart - 1) }
}

/** A local file, or the asked part of it, as an answer to a page. */
export async function readLocalFile(path: string, rangeHeader?: string) {
  const file = await open(path)
  try {
    const found = await file.stat()
    if (!found.isFile()) throw new Error(`${path} is no file`)
    const { size } = found
    const range = readRange(rangeHeader, size)
    if (range && range.start >= size) {
      return { status: 416, body: '', headers: { 'Content-Range': `bytes */${size}` } }
    }
    const { start, end } = range ?? { start: 0, end: size - 1 }
    const body = Buffer.alloc(end - start + 1)
    const { bytesRead } = await file.read(body, 0, body.length, start)
    const headers: Record<string, string> = {
      'Content-Type': mediaType(extname(path)),
      'Accept-Ranges': 'bytes',
      'Cache-Control': 'no-cache',
      'Last-Modified': found.mtime.toUTCString(),
    }
    if (range) headers['Content-Range'] = `bytes ${start}-${end}/${size}`
    return { status: range ? 206 : 200, body: body.subarray(0, bytesRead), headers }
  } finally {
    await file.close()
  }
}
