import { hmac } from '@noble/hashes/hmac.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { textToBase64, toBase64 } from '#common/base64'
import { deploymentSettings } from '#common/deployment'

const encoder = new TextEncoder()
const algorithm = 'hmac-sha256'
const headers = 'host date request-line'

interface SpeechAccount {
  url: string
  apiKey: string
  apiSecret: string
}

/** The address at which a speech service takes one utterance. It holds for a few minutes. */
export function signSpeechUrl(now = new Date(), account: SpeechAccount = deploymentSettings.speech): string {
  const { url, apiKey, apiSecret } = account
  if (!url) throw new Error('未配置语音服务')
  const { host, pathname } = new URL(url)
  const date = now.toUTCString()
  const origin = `host: ${host}\ndate: ${date}\nGET ${pathname} HTTP/1.1`
  const signature = toBase64(hmac(sha256, encoder.encode(apiSecret), encoder.encode(origin)))
  const authorization = `api_key="${apiKey}", algorithm="${algorithm}", headers="${headers}", signature="${signature}"`
  return `${url}?authorization=${textToBase64(authorization)}&date=${date}&host=${host}`
}
