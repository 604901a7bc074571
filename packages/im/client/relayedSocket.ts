import type { Clock } from '#common/clock'
import { type Frame, PACKET_HEADER_SIZE, decodeFrame } from './frame'
import type { IMSocket, OpenSocket } from './webSocket'

// A page pays more for each frame that its socket hands it than for the message in it. So the socket lives in a worker,
// and the page takes what has come in portions, with time for keys and pictures between them.

/** One end of the line between a page and its worker. */
export interface Line {
  postMessage(message: unknown): void
  addEventListener(type: string, handle: (event: { type: string; data?: unknown }) => void): void
}

type Order = { url: string; protocol: string } | Uint8Array<ArrayBuffer> | 'more' | 'close'
type News = Frame | ArrayBuffer | 'opened' | 'failed' | 'closed'

/** So many frames cross at once. */
export const PORTION = 500
/** For so many ms the page handles frames before anything else gets its turn. */
const TURN = 5
/** When frames come in numbers, the next ones gather for so many ms: they share their calls to the shell. */
const GATHERING = 20

/** The worker's side. It ends with its socket. */
export function relaySocket(page: Line & { close(): void }, openSocket: OpenSocket): void {
  const waiting: News[] = []
  let socket: IMSocket | undefined
  let isWanted = true
  let isOpen = false
  let isDropped = false

  function tell(...news: News[]): void {
    waiting.push(...news)
    if (!isWanted || !waiting.length) return
    isWanted = false
    page.postMessage(waiting.splice(0, PORTION))
  }

  /** A worker that ended sooner would take along what its socket has not written yet. */
  function endWhenDone(): void {
    if (isDropped && !isOpen) page.close()
  }

  const open = (url: string, protocol: string) =>
    openSocket(url, protocol, {
      opened() {
        isOpen = true
        tell('opened')
      },
      failed: () => tell('failed'),
      closed() {
        isOpen = false
        tell('closed')
        endWhenDone()
      },
      received(data) {
        // of what cannot be read the page has to hear, too
        if (data instanceof ArrayBuffer) tell(data.byteLength < PACKET_HEADER_SIZE ? data : decodeFrame(data))
      },
    })

  page.addEventListener('message', ({ data }) => {
    const order = data as Order
    if (order === 'more') {
      isWanted = true
      tell()
    } else if (order === 'close') {
      isDropped = true
      socket?.close()
      endWhenDone()
    } else if (order instanceof Uint8Array) socket?.send(order)
    else socket = open(order.url, order.protocol)
  })
}

interface Outside {
  /** One that runs `relaySocket`. */
  startWorker: () => Line
  clock: Clock
  /** Resolves when the page has done what else it had to do. */
  giveWay: () => Promise<unknown>
}

/** The page's side. Each socket has a worker of its own. */
export const relayedSocketOpener =
  ({ startWorker, clock, giveWay }: Outside): OpenSocket =>
  (url, protocol, handlers) => {
    const worker = startWorker()
    const order = (given: Order) => worker.postMessage(given)

    async function take(portion: News[]): Promise<void> {
      let since = clock.now()
      for (const news of portion) {
        if (Math.abs(clock.now() - since) >= TURN) {
          await giveWay()
          since = clock.now()
        }
        if (typeof news === 'string') handlers[news]()
        else handlers.received(news)
      }
      if (portion.length === 1 || portion.length === PORTION) order('more')
      else clock.after(GATHERING, () => order('more'))
    }

    worker.addEventListener('error', () => handlers.failed())
    worker.addEventListener('message', ({ data }) => void take(data as News[]))
    order({ url, protocol })
    return { send: order, close: () => order('close') }
  }
