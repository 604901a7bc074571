/*
 * Builds a websocket address whose query carries an HMAC signature over the host, the date and the
 * request line.
 */
import { type CommonSettings } from '#constant/settings'

const path = '/v2/iat'

type SpeechAccount = Pick<CommonSettings, 'speechRecognitionHost' | 'speechApiKey' | 'speechApiSecret'>

const toBase64 = (bytes: ArrayBuffer) => btoa(String.fromCharCode(...new Uint8Array(bytes)))

async function signed(text: string, secret: string): Promise<string> {
  const encoder = new TextEncoder()
  const algorithm = { name: 'HMAC', hash: 'SHA-256' }
  const key = await crypto.subtle.importKey('raw', encoder.encode(secret), algorithm, false, ['sign'])
  return toBase64(await crypto.subtle.sign('HMAC', key, encoder.encode(text)))
}

/** Where speech is understood, signed for this moment. */
export async function speechAddress(account: SpeechAccount, now: number): Promise<string> {
  const given = account.speechRecognitionHost
  // A bare host gets the wss scheme; an address with a scheme keeps its own.
  const address = given.includes('://') ? given : `wss://${given}`
  const { host } = new URL(address)
  const date = new Date(now).toUTCString()
  // The lines stand in the order that `headers` names below. Host and date must be the very
  // strings sent in the query, or the signature would not match them.
  const signature = await signed(
    `host: ${host}\ndate: ${date}\nGET ${path} HTTP/1.1`,
    account.speechApiSecret,
  )
  const parts = { api_key: account.speechApiKey, algorithm: 'hmac-sha256' }
  const pairs = Object.entries({ ...parts, headers: 'host date request-line', signature })
  const authorization = btoa(pairs.map(([name, value]) => `${name}="${value}"`).join(', '))
  return `${address}${path}?authorization=${authorization}&date=${date}&host=${host}`
}
