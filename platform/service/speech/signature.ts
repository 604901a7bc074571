/*
 * Makes signed WebSocket addresses for speech and checks them when a client connects. Both ways
 * build the signed text in signature, so a change to its lines or their order alters both
 * together. Clients that sign for themselves must follow the same text to the letter.
 */
import { createHmac } from 'node:crypto'
import type { IncomingMessage } from 'node:http'

/** What clients sign with when they want speech turned into text, or text read aloud. */
export const recognitionAccount = {
  speechAppId: '7c1e90ab',
  speechApiKey: '3fd2a8c04b9e4176a5d0e8b7c6f19203',
  speechApiSecret: 'a90c7be2d15f4863b7e4f01c2d8a6b35',
}

/**
 * A request's url holds just path and query, which URL cannot parse without a base. Read only
 * those two from the result, as the host is a filler.
 */
export const addressOf = ({ url = '' }: IncomingMessage): URL => new URL(url, 'ws://service')

function signature(host: string, date: string, path: string) {
  const origin = `host: ${host}\ndate: ${date}\nGET ${path} HTTP/1.1`
  return createHmac('sha256', recognitionAccount.speechApiSecret).update(origin).digest('base64')
}

export function signedSpeechUrl(service: string, path: string): string {
  const { host } = new URL(service)
  const date = new Date().toUTCString()
  const authorization = `api_key="${recognitionAccount.speechApiKey}", signature="${signature(host, date, path)}"`
  const query = new URLSearchParams({
    authorization: Buffer.from(authorization).toString('base64'),
    date,
    host,
  })
  return `ws://${host}${path}?${query}`
}

export function isSigned(request: IncomingMessage): boolean {
  const { searchParams, pathname } = addressOf(request)
  const authorization = Buffer.from(searchParams.get('authorization') ?? '', 'base64').toString()
  // The host comes from the request's header, not from the query, so a client must sign the very
  // host and port it connects to.
  const expected = signature(request.headers.host ?? '', searchParams.get('date') ?? '', pathname)
  return (
    authorization.includes(`"${recognitionAccount.speechApiKey}"`) && authorization.includes(`"${expected}"`)
  )
}
