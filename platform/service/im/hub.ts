import { JumpPacket, decodeFrame, encodeFrame } from '#im/client/frame'
import { OPCODE } from '#im/client/opcode'
import { WebSocket } from 'ws'
import { SlowLink } from './slowLink'

export interface RecordedFrame {
  time: number
  member: string
  direction: 'in' | 'out'
  opcode: number
  body: unknown
}

const recordLimit = 10_000

/** One device of a member, from its accepted login on. */
export interface Device {
  member: string
  /** The last part of its address; a member has one device of each name. */
  name: string
  /** The member's address with the device. */
  jid: string
  socket: WebSocket
}

const parse = (body: string): unknown => {
  if (!body) return undefined
  try {
    return JSON.parse(body)
  } catch {
    return body
  }
}

/** The devices that are connected, and every frame that comes and goes. */
export class Hub {
  private readonly devices = new Map<string, Device[]>()
  private readonly mute = new WeakSet<WebSocket>()
  /** Only the links that were slowed down have an entry. */
  private readonly slow = new Map<string, SlowLink>()
  private recorded: RecordedFrame[] = []
  private held?: (() => void)[]

  constructor(private readonly now: () => number) {}

  join(device: Device): void {
    this.devices.set(device.member, [...this.of(device.member), device])
  }

  leave(device: Device): void {
    this.devices.set(
      device.member,
      this.of(device.member).filter(other => other !== device),
    )
  }

  of(member: string): Device[] {
    return this.devices.get(member) ?? []
  }

  /** Members with a device that is connected. */
  online = (): string[] => [...this.devices].flatMap(([member, devices]) => (devices.length ? member : []))

  isOnline = (member: string): boolean => this.of(member).length > 0

  /** Frames to all devices of a member, or to all but one. */
  tell(member: string, opcode: number, body: unknown, except?: Device): void {
    for (const device of this.of(member)) if (device !== except) this.send(device, opcode, body)
  }

  send({ member, socket }: Pick<Device, 'member' | 'socket'>, opcode: number, body?: unknown): void {
    if (this.mute.has(socket)) return
    const write = () => {
      if (socket.readyState !== WebSocket.OPEN || this.mute.has(socket)) return
      this.record(member, 'out', opcode, body)
      socket.send(encodeFrame(new JumpPacket(body, opcode)))
    }
    if (this.held) this.held.push(write)
    else this.pass(member, 'out', write)
  }

  /** The frames that `work` causes wait: each goes out when its function is called. */
  holdBack(work: () => void): (() => void)[] {
    this.held = []
    try {
      work()
      return this.held
    } finally {
      this.held = undefined
    }
  }

  /** Reads a frame; nothing comes of it when the link was made silent. */
  receive(socket: WebSocket, member: string, data: Buffer, handle: (opcode: number, body: unknown) => void) {
    if (this.mute.has(socket) || data.length < 13) return
    const { opcode, body } = decodeFrame(data)
    const content = parse(body)
    this.pass(member, 'in', () => {
      this.record(member, 'in', opcode, content)
      try {
        handle(opcode, content)
      } catch (error) {
        console.error(`报文处理异常 opcode=${opcode}`, error)
      }
    })
  }

  frames = (member?: string): RecordedFrame[] =>
    this.recorded.filter(frame => !member || frame.member === member)

  /** Ends a device for a reason that keeps it from coming back by itself. */
  kick(device: Device, code: number): void {
    this.leave(device)
    this.end(device, OPCODE.STREAM_ERROR.SEND, { code })
  }

  /** A last frame, and the link closes behind it, however slow it is. */
  end(peer: Pick<Device, 'member' | 'socket'>, opcode: number, body: unknown): void {
    this.send(peer, opcode, body)
    this.pass(peer.member, 'out', () => peer.socket.close())
  }

  kickAll(member: string, code: number): void {
    for (const device of this.of(member)) this.kick(device, code)
  }

  /** Cuts the links of a member, or leaves them open and silent. */
  drop(member: string, silent: boolean): void {
    for (const device of this.of(member)) {
      if (silent) this.mute.add(device.socket)
      else device.socket.terminate()
      this.leave(device)
    }
  }

  /** Every frame from and to a member takes so long from now on. */
  delay(member: string, milliseconds: number): void {
    for (const direction of ['in', 'out']) {
      const key = `${member} ${direction}`
      const link = this.slow.get(key) ?? new SlowLink()
      link.delay = milliseconds
      this.slow.set(key, link)
    }
  }

  private pass(member: string, direction: 'in' | 'out', run: () => void) {
    const link = this.slow.get(`${member} ${direction}`)
    if (link) link.pass(run)
    else run()
  }

  private record(member: string, direction: 'in' | 'out', opcode: number, body: unknown) {
    this.recorded.push({ time: this.now(), member, direction, opcode, body })
    if (this.recorded.length > recordLimit) this.recorded = this.recorded.slice(recordLimit / 2)
  }
}
