import type { LargeAnswer, LargeRequest } from '#constant/pageRuntime'
import { layer } from '#runtime/page/layer'
import type { Port } from '#runtime/page/port'

/** What the frame of the sender is given, and what it says back over the same line. */
type SenderTask = Omit<LargeRequest, 'body' | 'onProgress' | 'signal'> & {
  body: { form: [string, FormDataEntryValue][] } | { plain: unknown }
}
type SenderReply =
  | { loaded: number; total: number }
  | LargeAnswer
  | { failure: 'network' | 'timeout' | 'abort' }

/** A frame costs a process, so it goes when nothing was sent for so long. */
const idleFor = 30_000

const blobSize = 1024 * 1024

/** Of many small ones: the browser takes over one while the page copies the next. That halves the time. */
function blobOf(body: ArrayBuffer | ArrayBufferView<ArrayBuffer>) {
  const bytes = ArrayBuffer.isView(body)
    ? new Uint8Array(body.buffer, body.byteOffset, body.byteLength)
    : new Uint8Array(body)
  const blobs: Blob[] = []
  for (let start = 0; start < bytes.length; start += blobSize) {
    blobs.push(new Blob([bytes.subarray(start, start + blobSize)]))
  }
  return new Blob(blobs)
}

/** Forms do not cross between documents, but what they hold does; bytes would be copied once more than a blob is. */
function partsOf(body: LargeRequest['body']): SenderTask['body'] {
  if (body instanceof FormData) return { form: [...body.entries()] }
  return { plain: body instanceof ArrayBuffer || ArrayBuffer.isView(body) ? blobOf(body) : body }
}

/** Requests that leave through the browser's sender, in a frame of this page. */
export class LargeRequests {
  #frame: Promise<HTMLIFrameElement> | undefined
  #running = 0
  #idle: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly port: Port) {}

  send = async ({ onProgress, signal, ...request }: LargeRequest): Promise<LargeAnswer> => {
    signal?.throwIfAborted()
    clearTimeout(this.#idle)
    this.#running++
    try {
      // The shell gets the sender ready while the body is copied.
      const ready = this.port.invoke('runtime:sender', request.url)
      const task: SenderTask = { ...request, body: partsOf(request.body) }
      const address = (await ready) as string
      this.#frame ??= this.#open(address)
      const frame = await this.#frame
      const { port1: line, port2 } = new MessageChannel()
      const answer = new Promise<LargeAnswer>((done, fail) => {
        line.onmessage = ({ data }: MessageEvent<SenderReply>) => {
          if ('loaded' in data) onProgress?.(data)
          else if ('failure' in data) fail(Object.assign(new Error(data.failure), { name: data.failure }))
          else done(data)
        }
      })
      const stop = () => line.postMessage('abort')
      signal?.addEventListener('abort', stop)
      frame.contentWindow!.postMessage(task, address, [port2])
      return await answer.finally(() => {
        signal?.removeEventListener('abort', stop)
        line.close()
      })
    } finally {
      this.#running--
      if (!this.#running) this.#idle = setTimeout(() => this.#close(), idleFor)
    }
  }

  async #open(address: string) {
    const frame = document.createElement('iframe')
    frame.hidden = true
    frame.src = address
    const loaded = new Promise(done => frame.addEventListener('load', done, { once: true }))
    ;(await layer()).append(frame)
    await loaded
    return frame
  }

  #close() {
    void this.#frame?.then(frame => frame.remove())
    this.#frame = undefined
  }
}
