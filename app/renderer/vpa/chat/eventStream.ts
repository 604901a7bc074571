import { type Clock, systemClock } from '#common/clock'
import { type ServerEvent, eventsOf } from '#common/openEventStream'

/** What went wrong, as cards show it. */
export interface StreamError {
  code: string
  data: unknown
}

export interface StreamHandle {
  /** Ends the request. Nobody hears of it any more, but for `onEnd`. */
  abort(): void
}

interface StreamOptions {
  url: string
  headers: Record<string, string>
  body: string
  /** Whatever comes is an answer, and not only what calls itself a stream. */
  takesAnyType?: boolean
  /** Whoever only reads can be asked again. What acts is asked once: the service goes on when nobody hears it. */
  onlyReads?: boolean
  /** The service begins to answer, or begins anew. */
  onStart(): void
  onEvent(event: ServerEvent): void
  /** It answers, but not with what was asked for. */
  onRefused(response: Response): void
  /** No answer at all, or one that broke off. Asked again after so many ms, if a number comes back. */
  onLost(reason: unknown): number | void
  onEnd(): void
  clock?: Clock
}

/**
 * In ms. A connection that the network has forgotten never ends: so long without a sign, and the answer counts as lost. Who
 * acts may have much to do.
 */
export const silence = { ofReading: 120_000, ofWork: 600_000 }

/** Whoever asks again may have it done twice. */
export const lostText = '连接已中断，未收到完整答复。您的请求可能已经执行，请先确认，不要重复提交。'
/** Somebody on the way has not waited for the service. */
export const GATEWAY_TIMEOUT = 504

/**
 * Asks for an answer that comes piece by piece. What only reads a hidden page drops, and asks for the whole of it again when
 * somebody looks.
 */
export function openStream(options: StreamOptions): StreamHandle {
  const { url, headers, body, takesAnyType = false, onlyReads = false, clock = systemClock } = options
  let request: AbortController | undefined
  let cancelRepeat = () => {}
  let cancelSilence = () => {}
  let isOver = false

  function end() {
    if (isOver) return
    isOver = true
    drop()
    document.removeEventListener('visibilitychange', follow)
    options.onEnd()
  }

  function drop() {
    cancelRepeat()
    cancelSilence()
    request?.abort()
    request = undefined
  }

  async function listen(signal: AbortSignal, heard: () => void) {
    const response = await fetch(url, { method: 'POST', headers, body, redirect: 'error', signal })
    if (signal.aborted) return
    const isStream = takesAnyType || response.headers.get('Content-Type')?.includes('event-stream')
    if (response.status !== 200 || !isStream || !response.body) return options.onRefused(response)
    options.onStart()
    // comments that keep the line open are no events
    const heardBody = response.body.pipeThrough(
      new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
        transform(piece, pieces) {
          heard()
          pieces.enqueue(piece)
        },
      }),
    )
    await eventsOf(heardBody, event => signal.aborted || options.onEvent(event))
    if (!signal.aborted) end()
  }

  function begin() {
    if (isOver || request) return
    const { signal } = (request = new AbortController())
    function lose(reason: unknown) {
      if (signal.aborted) return
      drop()
      const pause = options.onLost(reason)
      if (pause !== undefined) cancelRepeat = clock.after(pause, begin)
    }
    function heard() {
      if (signal.aborted) return
      cancelSilence()
      const patience = onlyReads ? silence.ofReading : silence.ofWork
      cancelSilence = clock.after(patience, () => lose(new Error('no answer')))
    }
    heard()
    listen(signal, heard).then(() => signal.aborted || cancelSilence(), lose)
  }

  const follow = () => (document.hidden ? drop() : begin())
  if (onlyReads) document.addEventListener('visibilitychange', follow)
  if (!onlyReads || !document.hidden) begin()
  return { abort: end }
}
