/*
 * Gathers the sound that a signed WebSocket sends in frames and answers with a fixed text once the
 * closing frame, status 2, has come. The sound is never analysed; all that counts is whether there
 * was any.
 */
import type { IncomingMessage } from 'node:http'
import type { RawData, WebSocket } from 'ws'
import { addressOf, isSigned } from './signature'

export const isRecognition = (request: IncomingMessage): boolean => addressOf(request).pathname === '/v2/iat'

/** The service hears a few words, understands them better, and then hears the rest. */
const heard = [
  { pgs: 'apd', words: ['通讯录', '那六件'] },
  { pgs: 'rpl', words: ['通讯录', '那六件', '今天能改完'] },
  { pgs: 'apd', words: ['，', '下班前提测'] },
]

interface Frame {
  data: { status: number; audio: string }
}

/** Turns whatever is recorded into the same text. Silence has none. */
export function recognize(socket: WebSocket, request: IncomingMessage): void {
  const say = (message: object) => socket.send(JSON.stringify(message))
  if (!isSigned(request)) {
    say({ code: 10313, message: 'invalid signature' })
    return socket.close()
  }
  const parts: Buffer[] = []
  socket.on('error', () => socket.terminate())
  socket.on('message', (text: RawData) => {
    const { data } = JSON.parse(String(text as Buffer)) as Frame
    parts.push(Buffer.from(data.audio, 'base64'))
    if (data.status !== 2) return
    // The joined length decides, not the number of frames, as frames may be empty. Without a
    // single byte one result with no words goes out, with status 2 at once. Otherwise three follow
    // with status 1, 1 and 2, the second replacing the words of the first and the third adding to
    // them.
    const results = Buffer.concat(parts).length ? heard : [{ pgs: 'apd', words: [] }]
    for (const [index, { pgs, words }] of results.entries()) {
      const ws = words.map(w => ({ cw: [{ w }] }))
      say({ code: 0, data: { status: index === results.length - 1 ? 2 : 1, result: { pgs, ws } } })
    }
  })
}
