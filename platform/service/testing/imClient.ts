/*
 * Connects to the service over a WebSocket, logs a member in and lets a test take decoded frames
 * by opcode, or call REST paths with the same token. Incoming frames collect in `frames`; a
 * message or a close wakes those who wait in `next` and `end`, and they look at the shared state
 * again. Devices come from `connect`, since the constructor is private.
 */
import type { Service } from '../index'
import { JumpPacket, decodeFrame, encodeFrame } from '#im/client/frame'
import { WebSocket } from 'ws'

export interface TestFrame {
  opcode: number
  body: Record<string, unknown>
}

/** One device of a member on the wire, for tests that look at frames and replies. */
export class TestDevice {
  readonly frames: TestFrame[] = []
  closed = false
  private waiting: (() => void)[] = []

  private constructor(
    readonly service: Service,
    readonly member: number,
    readonly token: string,
    private readonly socket: WebSocket,
  ) {
    socket.on('message', (data: Buffer) => {
      const { opcode, body } = decodeFrame(data)
      // An empty body becomes {}, since JSON.parse would throw on empty text.
      this.frames.push({ opcode, body: body ? (JSON.parse(body) as TestFrame['body']) : {} })
      this.wake()
    })
    socket.on('close', () => {
      this.closed = true
      this.wake()
    })
  }

  static async connect(
    service: Service,
    member: number,
    device = 'pc-v2.8',
    token?: string,
  ): Promise<TestDevice> {
    const atk = token ?? service.control.tokens(member).imToken
    const socket = new WebSocket(service.url.replace('http', 'ws'), 'xmpp')
    // The listeners must be in place before the socket opens; otherwise an early frame or close
    // could be missed.
    const connected = new TestDevice(service, member, atk, socket)
    await new Promise((done, fail) => socket.once('open', done).once('error', fail))
    // The login is answered by a frame of the same opcode. If the service closes instead, `next`
    // throws and `connect` rejects.
    connected.send(1, { usr: `${member}.zeq.drumlet`, atk, br: device, appType: 8 })
    await connected.next(1)
    return connected
  }

  send(opcode: number, content?: unknown): void {
    this.socket.send(encodeFrame(new JumpPacket(content, opcode)))
  }

  /** The next frame of a kind, taken out of `frames`. */
  async next(opcode: number): Promise<TestFrame['body']> {
    // Waking does not mean that the wanted frame came: it may have another opcode, or another
    // waiter took it. The search stands before the check of `closed`, so frames that arrived
    // before the end can still be read.
    for (;;) {
      const index = this.frames.findIndex(frame => frame.opcode === opcode)
      const [found] = index < 0 ? [] : this.frames.splice(index, 1)
      if (found) return found.body
      if (this.closed) throw new Error(`closed before a frame ${opcode} came`)
      await new Promise<void>(done => this.waiting.push(done))
    }
  }

  /** A request to the IM services below the member's path, or below a path that begins with "/". */
  async rest(method: string, path: string, body?: unknown): Promise<unknown> {
    const base = `${this.service.url}/sysadmin/rest/user/drumlet/zeq`
    // For member 1001, "groups" leads to base/1001/groups and "/groups" to base/groups.
    const response = await fetch(path.startsWith('/') ? base + path : `${base}/${this.member}/${path}`, {
      method,
      headers: { 'Content-Type': 'application/json', authorization: this.token },
      ...(body !== undefined && { body: JSON.stringify(body) }),
    })
    if (!response.ok) throw new Error(`${response.status} ${await response.text()}`)
    return response.json()
  }

  /** Resolves when the service has closed the connection. */
  async end(): Promise<void> {
    while (!this.closed) await new Promise<void>(done => this.waiting.push(done))
  }

  close(): void {
    this.socket.close()
  }

  private wake() {
    // `splice(0)` empties the list before anybody is resumed, so those who find nothing can queue
    // again for the next event.
    this.waiting.splice(0).forEach(done => done())
  }
}
