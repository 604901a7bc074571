import type { FileStream, StreamOptions } from '#preload/localActionTypes'

type Event = 'open' | 'data' | 'end' | 'close' | 'error'
type Listener = (value: never) => void

export type FindFile = () => Promise<Blob>

const defaultPiece = 1024 * 1024

/** Reads a file piece by piece; the next one is read when the last was taken. */
export function readFile(findFile: FindFile, options: StreamOptions = {}): FileStream {
  const { highWaterMark = defaultPiece, start = 0 } = options
  const listeners = new Map<Event, Set<Listener>>()
  let isDestroyed = false
  let paused: Promise<void> | undefined
  let resume = () => {}

  const emit = (event: Event, value?: unknown) =>
    listeners.get(event)?.forEach(listener => listener(value as never))

  async function run() {
    try {
      const file = await findFile()
      emit('open')
      const last = Math.min(options.end ?? file.size - 1, file.size - 1)
      for (let at = start; at <= last && !isDestroyed; at += highWaterMark) {
        const piece = await file.slice(at, Math.min(at + highWaterMark, last + 1)).arrayBuffer()
        await paused
        if (!isDestroyed) emit('data', new Uint8Array(piece))
      }
      await paused
      if (!isDestroyed) emit('end')
    } catch (error) {
      if (!isDestroyed) emit('error', error)
    }
    emit('close')
  }
  // The caller adds its listeners first.
  queueMicrotask(() => void run())

  const stream: FileStream = {
    on(event: Event, listener: Listener): FileStream {
      const known = listeners.get(event) ?? new Set()
      listeners.set(event, known.add(listener))
      return stream
    },
    pause() {
      paused ??= new Promise(done => (resume = done))
      return stream
    },
    resume() {
      paused = undefined
      resume()
      return stream
    },
    destroy() {
      isDestroyed = true
      resume()
    },
  }
  return stream
}
