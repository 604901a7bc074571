/*
 * Answers each text sent over a signed WebSocket with one complete hum, and closes the socket
 * after an error message if the signature does not hold.
 */
import type { IncomingMessage } from 'node:http'
import type { WebSocket } from 'ws'
import { isFields } from '../http/call'
import { addressOf, isSigned } from './signature'
import { hum } from './speech'

export const isReading = (request: IncomingMessage): boolean => addressOf(request).pathname === '/v2/tts'

/** Reads a whole text aloud, in one piece. */
export function readAloud(socket: WebSocket, request: IncomingMessage): void {
  const say = (message: object) => socket.send(JSON.stringify(message))
  if (!isSigned(request)) {
    say({ code: 10313, message: 'invalid signature' })
    return socket.close()
  }
  socket.on('error', () => socket.terminate())
  socket.on('message', message => {
    const { data } = JSON.parse(String(message)) as { data: unknown }
    // The text arrives as base64 of UTF-8. Data that is no object counts as empty text and still
    // gets a hum of 0.1 seconds. Status 2 marks the sound as the last piece, since all of it is in
    // this one answer.
    const text = Buffer.from(isFields(data) ? String(data.text) : '', 'base64').toString()
    say({ code: 0, data: { status: 2, audio: hum(text, 16_000) } })
  })
}
