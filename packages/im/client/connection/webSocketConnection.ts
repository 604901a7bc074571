import type { Clock } from '#common/clock'
import type { Logger } from '#common/logger'
import { decodeFrame, encodeFrame, type Frame, JumpPacket } from '../frame'
import { isCallbackable, OPCODE, OPCODE_MAP } from '../opcode'
import type { ReplyCallback } from '../types'
import type { IMSocket, OpenSocket, Received } from '../webSocket'
import { EventTable } from './eventTable'
import { ReplyTable } from './replyTable'
import { packetForLog } from './secrets'

export interface LoginParameters {
  username?: string
  password?: string
  resource?: string
  domain?: string
  appType?: number
  clientIdentify?: string
}

/** A failure of the socket: "503" when it cannot be used, "1006" when the other side is gone. */
export interface JSJaCError {
  code: '503' | '1006'
  type: 'cancel'
  condition: 'service-unavailable'
}

interface Outside {
  openSocket: OpenSocket
  clock: Clock
  socketLogger: Logger
}

/** How long the server may take to answer the login. A silent one would otherwise be waited for forever. */
const LOGIN_TIMEOUT = 20_000

/** So many received packets are logged in one second. */
const LOGGED_A_SECOND = 100

const ignore = () => {}

/** One WebSocket: logs in, then writes and reads packets. It neither queues nor reconnects. */
export class JSJaCWebSocketConnection {
  private readonly events = new EventTable()
  private readonly replies: ReplyTable
  private readonly idPrefix: string
  private lastId = 0
  private socket?: IMSocket
  private stopWaiting = ignore
  /** Set while the current socket is logged in. */
  private accepted = false
  private status = ''
  private login: LoginParameters = {}
  private received = { second: 0, count: 0 }

  constructor(
    private readonly url: () => string,
    private readonly outside: Outside,
  ) {
    this.replies = new ReplyTable(outside.clock)
    this.idPrefix = `jump${shortDate(outside.clock.now())}_`
  }

  connected(): boolean {
    return this.accepted
  }

  /** The server has yet to answer the login. */
  connecting(): boolean {
    return !!this.socket && !this.accepted
  }

  registerHandler<Packet>(event: string, handler: (packet: Packet) => unknown): void {
    this.events.register(event, handler)
  }

  connect(login: LoginParameters): void {
    this.dropSocket()
    this.setStatus('connecting')
    this.login = {
      ...login,
      domain: login.domain || 'localhost',
      appType: login.appType ?? this.login.appType,
      clientIdentify: login.clientIdentify ?? this.login.clientIdentify,
    }
    try {
      const whileOpen =
        <Values extends unknown[]>(run: (...values: Values) => void) =>
        (...values: Values) => {
          if (this.socket === socket) run(...values)
        }
      const socket = this.outside.openSocket(this.url(), 'xmpp', {
        opened: whileOpen(() => this.sendLogin()),
        received: whileOpen(data => this.read(data)),
        failed: whileOpen(() => this.fail('503')),
        closed: whileOpen(() => this.fail('1006')),
      })
      this.socket = socket
    } catch (err) {
      this.outside.socketLogger.error({ message: `【wsConnected error】: ${describe(err)}` })
      return this.fail('503')
    }
    this.stopWaiting = this.outside.clock.after(LOGIN_TIMEOUT, () => this.fail('1006'))
  }

  /** Closes a connection that is logged in. One that is still logging in goes on. */
  disconnect(): void {
    if (!this.accepted) return
    this.setStatus('disconnecting')
    this.dropSocket()
    this.events.fire('ondisconnect')
  }

  /** Writes one packet; false when it was refused. */
  sendJumpPacket(packet: JumpPacket, callback?: ReplyCallback, data?: unknown): boolean {
    if (!this.accepted || !packet?.opcode) return false
    if (callback && isCallbackable(packet.opcode)) this.expectReply(packet, callback, data)
    const { socketLogger } = this.outside
    let frame: Uint8Array<ArrayBuffer>
    try {
      frame = encodeFrame(packet)
    } catch (err) {
      socketLogger.error({ message: `【_buildAndSend error】:${describe(err)}` })
      return false
    }
    const name = OPCODE_MAP.SEND.get(packet.opcode)
    socketLogger.info({
      message: `send <type=${name}, opcode=${packet.opcode}>, randKey=${crypto.randomUUID()} \n`,
      extra: packetForLog(packet),
    })
    try {
      this.events.fire('packet_out', packet)
    } catch (err) {
      socketLogger.error({ message: `【send error】:${describe(err)}` })
      return false
    }
    return this.write(frame)
  }

  private expectReply(packet: JumpPacket, callback: ReplyCallback, data: unknown): void {
    if (!packet.content) throw new Error('packet content cannot be null when send a Message or IQ packet.')
    const content = packet.content as { id?: string }
    content.id ||= `${this.idPrefix}${this.lastId++}`
    this.replies.register(this.user, content.id, callback, data)
  }

  private get user(): string {
    return `${this.login.username}@${this.login.domain}`
  }

  private sendLogin(): void {
    const { username, password, resource, appType, clientIdentify } = this.login
    const content = { usr: username, atk: password, br: resource, appType, clientIdentify }
    this.write(encodeFrame(new JumpPacket(content, OPCODE.AUTH.SEND)))
  }

  private write(frame: Uint8Array<ArrayBuffer>): boolean {
    try {
      this.socket!.send(frame)
      return true
    } catch (err) {
      this.outside.socketLogger.error({ message: `【wsConnected error】: ${describe(err)}` })
      this.fail('503')
      return false
    }
  }

  /** A frame that cannot be handled is dropped; the next ones are read as ever. */
  private read(data: Received): void {
    if (typeof data === 'string') return
    try {
      const frame = 'opcode' in data ? data : decodeFrame(data)
      if (this.accepted) this.readPacket(frame)
      else this.readLoginReply(frame)
    } catch (err) {
      this.outside.socketLogger.error({ message: '报文处理失败', extra: { err } })
    }
  }

  private readLoginReply({ opcode, body }: Frame): void {
    const isReply = opcode === OPCODE.AUTH.RECV
    if (!isReply && opcode !== OPCODE.STREAM_ERROR.RECV) return
    const reply = JSON.parse(body) as { code?: number | string }
    const { socketLogger } = this.outside
    if (isReply) {
      socketLogger.info({ message: `recv <type=OPCODE.AUTH.KEY, opcode=${opcode}> \n`, extra: reply })
    } else {
      socketLogger.info({ message: `【recv】\tOPCODE.AUTH.KEY\n\topcode:${opcode},${body}` })
    }
    if (Number(reply.code) !== 200) {
      this.stopWaiting()
      this.events.fire(OPCODE.STREAM_ERROR.KEY, { code: reply.code, message: 'not-authorized' })
    } else if (isReply) {
      this.accept(reply)
    }
  }

  private accept(reply: unknown): void {
    this.events.fire('packet_in', reply)
    this.events.fire(OPCODE.AUTH.KEY, reply)
    this.accepted = true
    this.stopWaiting()
    this.events.fire('onconnect')
  }

  private readPacket({ opcode, body }: Frame): void {
    this.setStatus('processing')
    const event = OPCODE_MAP.RECV.get(opcode)
    const packet: unknown = body ? JSON.parse(body) : undefined
    if (this.isLogged()) {
      const message = `recv <type=${event}, opcode=${opcode}> \n`
      this.outside.socketLogger.info({ message, extra: packetForLog(packet) })
    }
    if (this.replies.consume(this.user, packet)) return
    this.events.fire('packet_in', packet)
    if (event) this.events.fire(event, packet)
  }

  /** A flood would cost more to log than to handle, and push all else out of the log. */
  private isLogged(): boolean {
    const second = Math.floor(this.outside.clock.now() / 1000)
    if (second !== this.received.second) this.received = { second, count: 0 }
    if (++this.received.count === LOGGED_A_SECOND + 1) {
      this.outside.socketLogger.warn({ message: '报文过多，本秒内不再记录' })
    }
    return this.received.count <= LOGGED_A_SECOND
  }

  private setStatus(status: string): void {
    if (status === this.status) return
    this.status = status
    this.events.fire('onstatuschanged', status)
  }

  /** The socket is dropped before anybody hears of the error, so its closing is not reported once more. */
  private fail(code: JSJaCError['code']): void {
    this.dropSocket()
    const error: JSJaCError = { code, type: 'cancel', condition: 'service-unavailable' }
    this.events.fire('onerror', error)
  }

  /** Nothing is heard of the socket any more, nor of its end. */
  dropSocket(): void {
    this.stopWaiting()
    this.accepted = false
    const { socket } = this
    if (!socket) return
    this.socket = undefined
    socket.close()
  }
}

/** yymmdd, in local time. */
function shortDate(time: number): string {
  const date = new Date(time)
  return [date.getFullYear() % 100, date.getMonth() + 1, date.getDate()]
    .map(part => String(part).padStart(2, '0'))
    .join('')
}

function describe(err: unknown): string {
  return err instanceof Error ? `${err.name}:${err.message}` : String(err)
}
