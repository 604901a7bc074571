import type { Frame } from './frame'

/** A frame as it came, or read already. Texts are not for the client. */
export type Received = ArrayBuffer | Uint8Array | Frame | string

/** One open socket. What arrives goes to the handlers that it was opened with. */
export interface IMSocket {
  send(data: Uint8Array<ArrayBuffer>): void
  close(): void
}

export interface SocketHandlers {
  opened(): void
  received(data: Received): void
  failed(): void
  closed(): void
}

export type OpenSocket = (url: string, protocol: string, handlers: SocketHandlers) => IMSocket

/** As much of a WebSocket as the client uses: the browser's and that of `ws` both fit. */
interface WebSocketClass {
  new (
    url: string,
    protocol: string,
  ): IMSocket & {
    binaryType: string
    addEventListener(type: string, handle: (event: { type: string; data?: unknown }) => void): void
  }
}

export const socketOpener =
  (Socket: WebSocketClass): OpenSocket =>
  (url, protocol, handlers) => {
    const socket = new Socket(url, protocol)
    socket.binaryType = 'arraybuffer'
    socket.addEventListener('open', () => handlers.opened())
    socket.addEventListener('message', ({ data }) => handlers.received(data as Received))
    socket.addEventListener('error', () => handlers.failed())
    socket.addEventListener('close', () => handlers.closed())
    return socket
  }
