import { EventSourceParserStream } from 'eventsource-parser/stream'
import { type Fields, fromJson, isRecord } from './json'

export interface ServerEvent {
  /** The event's name, if it has one. */
  event?: string
  data: string
}

/** Reads what a service says piece by piece, to its end. */
export async function eventsOf(
  body: ReadableStream<Uint8Array<ArrayBuffer>>,
  tell: (event: ServerEvent) => void,
): Promise<void> {
  const events = body
    .pipeThrough(new TextDecoderStream())
    .pipeThrough(new EventSourceParserStream())
    .getReader()
  for (let next = await events.read(); !next.done; next = await events.read()) tell(next.value)
}

export interface EventStreamRequest {
  reqUrl: string
  vlt_access_token?: string
  /** The service answers; nothing was said yet. */
  onResponseOK?: () => void
  /** A record of the stream. */
  success: (record: Fields) => void
  /** There is no stream, or it broke. */
  error: (reason: unknown) => void
  /** The service has said everything. */
  onclose?: () => void
}

async function read(request: EventStreamRequest, signal: AbortSignal) {
  const { reqUrl, vlt_access_token = '', onResponseOK, success } = request
  // whoever is sent elsewhere would take the token there
  const response = await fetch(reqUrl, {
    method: 'POST',
    headers: { 'Content-Type': 'text/event-stream', vlt_access_token },
    redirect: 'error',
    signal,
  })
  const type = response.headers.get('Content-Type')
  if (!response.ok || type !== 'text/event-stream' || !response.body) {
    throw new Error(`no event stream: ${response.status} ${type}`)
  }
  onResponseOK?.()
  await eventsOf(response.body, ({ data }) => {
    const record = fromJson(data)
    if (isRecord(record) && !signal.aborted) success(record)
  })
}

/**
 * Asks a service for a stream of records. Its `abort` ends that at once and for good; nobody is told of it. The token
 * goes along, so the address must be one of the service's own.
 */
export function openEventStream(request: EventStreamRequest): AbortController {
  const handle = new AbortController()
  const { signal } = handle
  read(request, signal).then(
    () => {
      if (!signal.aborted) request.onclose?.()
    },
    (reason: unknown) => {
      if (signal.aborted) return
      handle.abort()
      request.error(reason)
    },
  )
  return handle
}
