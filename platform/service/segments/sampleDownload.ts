import { setTimeout as sleep } from 'node:timers/promises'
import type { Call } from '../http/call'
import { Reply, StreamedReply } from '../http/reply'

const steps = 20

async function* piecesOf(size: number, duration: number, isBroken: boolean) {
  for (let step = 0; step < steps; step++) {
    if (isBroken && step === steps / 2) throw new Error('broken off on request')
    const start = Math.floor((size * step) / steps)
    yield 'k'.repeat(Math.floor((size * (step + 1)) / steps) - start)
    if (duration) await sleep(duration / steps)
  }
}

const escaped = (name: string) => `attachment; filename*=UTF-8''${encodeURIComponent(name)}`

/**
 * A file of `size` bytes that takes `ms` milliseconds. Without its length when `length` is 0, ending halfway when
 * `broken` is 1, from another address when `redirect` is 1; `name` is its name.
 */
export function sampleDownload(call: Call): Reply {
  const { redirect, ...rest } = call.query
  if (redirect) {
    return new Reply(302, '', { Location: `${call.received.path}?${new URLSearchParams(rest).toString()}` })
  }
  const size = Number(call.text('size')) || 1024 * 1024
  return new StreamedReply(piecesOf(size, Number(call.text('ms')), call.text('broken') === '1'), {
    'Content-Type': 'application/octet-stream',
    'Content-Disposition': escaped(call.text('name') || '示例文件.zip'),
    ...(call.text('length') !== '0' && { 'Content-Length': String(size) }),
  })
}
