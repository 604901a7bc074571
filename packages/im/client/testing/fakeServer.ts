import { decodeFrame, encodeFrame, JumpPacket } from '../frame'
import { OPCODE } from '../opcode'
import type { OpenSocket, SocketHandlers } from '../webSocket'

/** What the client wrote: the code of the packet and its content. */
export interface SentPacket {
  opcode: number
  content?: unknown
}

/** The server's end of one socket. Nothing happens on it but what the test does. */
export class FakeLink {
  readonly sent: SentPacket[] = []
  isOpen = false
  isClosed = false

  constructor(
    readonly url: string,
    private readonly client: SocketHandlers,
  ) {}

  open(): void {
    this.isOpen = true
    this.client.opened()
  }

  /** Opens the link and accepts the login. */
  accept(jid = '1001.zeq.drumlet@im.test/pc-v2.8'): void {
    this.open()
    this.deliver(OPCODE.AUTH.SEND, { code: 200, jid })
  }

  deliver(opcode: number, content?: unknown): void {
    this.client.received(encodeFrame(new JumpPacket(content, opcode)))
  }

  deliverBytes(bytes: Uint8Array): void {
    this.client.received(bytes)
  }

  cut(): void {
    this.client.closed()
  }

  fail(): void {
    this.client.failed()
  }

  /** What was written since the last call. */
  takeSent(): SentPacket[] {
    return this.sent.splice(0)
  }
}

export class FakeServer {
  readonly links: FakeLink[] = []

  /** The newest link. */
  get link(): FakeLink {
    return this.links.at(-1)!
  }

  readonly openSocket: OpenSocket = (url, _protocol, handlers) => {
    const link = new FakeLink(url, handlers)
    this.links.push(link)
    return {
      send(data) {
        if (!link.isOpen) throw new Error('still opening')
        const { opcode, body } = decodeFrame(data)
        link.sent.push(body ? { opcode, content: JSON.parse(body) } : { opcode })
      },
      close() {
        link.isClosed = true
      },
    }
  }
}
