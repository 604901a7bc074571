import { type FileStream, type StreamOptions } from '#preload/localActionTypes'

type Event = 'open' | 'data' | 'end' | 'close' | 'error'
type Listener = (value: never) => void

/** Where a file is read, and how long it is. */
export type FindFile = () => Promise<{ address: string; size: number }>

const defaultPiece = 1024 * 1024

async function readPiece(address: string, start: number, end: number) {
  const response = await fetch(address, { headers: { Range: `bytes=${start}-${end}` } })
  if (!response.ok) throw new Error(`${response.status} ${response.statusText}`)
  return new Uint8Array(await response.arrayBuffer())
}

/** Reads a file piece by piece; the next one is fetched when the last was taken. */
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
      const { address, size } = await findFile()
      emit('open')
      const last = Math.min(options.end ?? size - 1, size - 1)
      for (let at = start; at <= last && !isDestroyed; at += highWaterMark) {
        const piece = await readPiece(address, at, Math.min(at + highWaterMark - 1, last))
        await paused
        if (!isDestroyed) emit('data', piece)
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
