import type { LargeAnswer, LargeRequest } from '#constant/pageRuntime'
import { layer } from '#runtime/inPage/layer'
import type { Port } from '#runtime/inPage/port'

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

/** The browser writes longer streams to the disk. */
const streamLength = 4_000_000

/** A blob made of the bytes themselves would copy them twice on their way to the browser; streams take half the time. */
async function blobOf(body: ArrayBuffer | ArrayBufferView<ArrayBuffer>) {
  const bytes = ArrayBuffer.isView(body)
    ? new Uint8Array(body.buffer, body.byteOffset, body.byteLength)
    : new Uint8Array(body)
  const blobs: Promise<Blob>[] = []
  for (let at = 0; at < bytes.length; at += streamLength) {
    const stream = new ReadableStream({
      start(controller) {
        controller.enqueue(bytes.subarray(at, at + streamLength))
        controller.close()
      },
    })
    blobs.push(new Response(stream).blob())
  }
  return new Blob(await Promise.all(blobs))
}

/**
 * What the user drops, pastes or chooses may be read by this page's process alone, and a file names its place on the
 * disk. Wrapped, it is read here while it is sent.
 */
const readHere = (file: File) =>
  new File([file], file.name, { type: file.type, lastModified: file.lastModified })

/** Forms do not cross between documents, but what they hold does; bytes would be copied once more than a blob is. */
async function partsOf(body: LargeRequest['body']): Promise<SenderTask['body']> {
  if (body instanceof FormData) {
    const parts = [...body.entries()]
    return { form: parts.map(([name, part]) => [name, part instanceof File ? readHere(part) : part]) }
  }
  if (body instanceof File) return { plain: readHere(body) }
  return { plain: body instanceof ArrayBuffer || ArrayBuffer.isView(body) ? await blobOf(body) : body }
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
      const [address, body] = await Promise.all([
        this.port.invoke('runtime:sender', request.url) as Promise<string>,
        partsOf(request.body),
      ])
      this.#frame ??= this.#open(address)
      const frame = await this.#frame
      signal?.throwIfAborted()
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
      const task: SenderTask = { ...request, body }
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
