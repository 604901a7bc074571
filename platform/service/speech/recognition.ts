import { createHmac } from 'node:crypto'
import { type IncomingMessage } from 'node:http'
import { type RawData, type WebSocket } from 'ws'

/** What clients sign with when they want speech turned into text. */
export const recognitionAccount = {
  speechAppId: '7c1e90ab',
  speechApiKey: '3fd2a8c04b9e4176a5d0e8b7c6f19203',
  speechApiSecret: 'a90c7be2d15f4863b7e4f01c2d8a6b35',
}

const path = '/v2/iat'
const addressOf = ({ url = '' }: IncomingMessage) => new URL(url, 'ws://service')

export const isRecognition = (request: IncomingMessage): boolean => addressOf(request).pathname === path

function isSigned(request: IncomingMessage): boolean {
  const { searchParams } = addressOf(request)
  const authorization = Buffer.from(searchParams.get('authorization') ?? '', 'base64').toString()
  const origin = `host: ${request.headers.host}\ndate: ${searchParams.get('date')}\nGET ${path} HTTP/1.1`
  const { speechApiKey, speechApiSecret } = recognitionAccount
  const signature = createHmac('sha256', speechApiSecret).update(origin).digest('base64')
  return authorization.includes(`"${speechApiKey}"`) && authorization.includes(`"${signature}"`)
}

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
    const results = Buffer.concat(parts).length ? heard : [{ pgs: 'apd', words: [] }]
    for (const [index, { pgs, words }] of results.entries()) {
      const ws = words.map(w => ({ cw: [{ w }] }))
      say({ code: 0, data: { status: index === results.length - 1 ? 2 : 1, result: { pgs, ws } } })
    }
  })
}
