/*
 * Answers pieces of text on a signed WebSocket with hums, one answer to each piece. A piece is
 * decoded from base64, hum turns it into 16-bit samples, and these go back as base64 with a status
 * and a running number. readAloud uses the same hum at a lower sample rate.
 */
import { createHmac } from 'node:crypto'
import type { WebSocket } from 'ws'
import type { DeploymentSettings } from '#constant/deploymentSettings'
import { isFields } from '../http/call'

export const speechPath = '/v1/private/mcd9m97e6'

type Account = DeploymentSettings['speech']

/** Whether the address was signed with the account's secret. */
function isSigned(address: string, { apiKey, apiSecret }: Account): boolean {
  // Each pair is cut at its first equals sign, so the padding of a base64 value survives.
  // decodeURIComponent also leaves a plus as it is, where URLSearchParams would make it a space.
  const values = new Map(
    address
      .split('?', 2)[1]
      ?.split('&')
      .map(pair => [pair.slice(0, pair.indexOf('=')), decodeURIComponent(pair.slice(pair.indexOf('=') + 1))]),
  )
  const origin = `host: ${values.get('host')}\ndate: ${values.get('date')}\nGET ${speechPath} HTTP/1.1`
  const signature = createHmac('sha256', apiSecret).update(origin).digest('base64')
  const given = Buffer.from(values.get('authorization') ?? '', 'base64').toString()
  return given.includes(`api_key="${apiKey}"`) && given.includes(`signature="${signature}"`)
}

/** The service does not know how to speak: it hums as long as the text is. */
export function hum(text: string, sampleRate = 24_000): string {
  // Ten characters give 0.1 + 0.3 = 0.4 seconds, at 24,000 a second 9,600 samples or 19,200 bytes.
  // From 30 characters on the length stays at one second.
  const samples = Math.round(sampleRate * Math.min(0.1 + text.length * 0.03, 1))
  const sound = Buffer.alloc(samples * 2)
  for (let index = 0; index < samples; index++) {
    // Rises over the first 600 samples and falls over the last 600, so the tone does not begin or
    // end with a click.
    const fade = Math.min(index, samples - index, 600) / 600
    sound.writeInt16LE(
      Math.round(Math.sin((index / sampleRate) * 2 * Math.PI * 330) * fade * 4000),
      index * 2,
    )
  }
  return sound.toString('base64')
}

/**
 * Turns anything that is no object into an empty one, so the nested reads in speak give undefined
 * instead of throwing.
 */
const record = (value: unknown) => (isFields(value) ? value : {})

/** Turns the pieces of a text into sound, each as it comes. */
export function speak(socket: WebSocket, address: string, account: Account): void {
  const answer = (body: object) => socket.send(JSON.stringify(body))
  if (!isSigned(address, account)) {
    answer({ header: { code: 401, message: '签名无效', status: 2 } })
    return socket.close()
  }
  let seq = 0
  socket.on('message', data => {
    const { header, payload } = record(JSON.parse(String(data)))
    const text = Buffer.from(String(record(record(payload).text).text ?? ''), 'base64').toString()
    const isLast = record(header).status === 2
    // The first sound has status 0, later ones 1 and the last 2; a single piece goes straight to
    // 2. seq must be read before it is raised below, and it counts only pieces that have text.
    const status = isLast ? 2 : Number(seq > 0)
    const sound = text && {
      audio: hum(text),
      encoding: 'raw',
      sample_rate: 24_000,
      channels: 1,
      seq: seq++,
    }
    answer({ header: { code: 0, message: '', status }, payload: sound ? { audio: sound } : {} })
  })
}
