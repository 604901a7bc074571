import type { Clock } from '#common/clock'
import type { Logger } from '#common/logger'
import type { JumpPacket } from '../frame'
import { JSJaCJID } from '../jid'
import { OPCODE } from '../opcode'
import type { IMLogin, KWIMConfiguration, KWIMConnection as Connection, ReplyCallback } from '../types'
import type { OpenSocket } from '../webSocket'
import { type ConnectionListener, watchConnection } from './connectionEvents'
import { KWIMConnectDaemon } from './heartbeat'
import { type QueueEntry, SendQueue } from './sendQueue'
import { JSJaCWebSocketConnection, type LoginParameters } from './webSocketConnection'

/** The client object, as far as the connection knows it. */
export interface ConnectionOwner extends ConnectionListener {
  getConfig(): KWIMConfiguration
  /** Whose client it is, also before the login. */
  getUserNode(): string
  /** The user as the login names them, and again as the server has bound them. */
  onUser(address: JSJaCJID): void
  onBound(address: JSJaCJID): void
}

export interface ConnectionOutside {
  openSocket: OpenSocket
  clock: Clock
  socketLogger: Logger
}

/** The one connection of a page: whatever goes to the IM server over the socket goes through here. */
export class KWIMConnection implements Connection {
  private readonly daemon: KWIMConnectDaemon
  private readonly socket: JSJaCWebSocketConnection
  private readonly queue: SendQueue
  /** Kept, so that a new connection logs in as the last one did. */
  private login?: LoginParameters

  constructor(
    private readonly owner: ConnectionOwner,
    outside: ConnectionOutside,
  ) {
    const { clock, socketLogger } = outside
    const config = owner.getConfig()
    socketLogger.info({ message: 'IM建立长连接地址', extra: { socketUrl: config.getWebSocketUrl() } })
    // a message may be written before the service has named its hosts
    this.socket = new JSJaCWebSocketConnection(() => owner.getConfig().getWebSocketUrl(), outside)
    this.queue = new SendQueue(clock, config, entry => this.handOver(entry))
    this.daemon = new KWIMConnectDaemon({
      clock,
      socketLogger,
      pace: config.PING,
      connected: () => this.connected(),
      send: packet => this.send(packet),
      onConnectError: error => {
        // a late packet would pass for the connection that is to take its place
        this.socket.dropSocket()
        owner.onConnectError(error)
      },
    })
    this.registerHandler('onConnect', () => this.queue.startAgain())
    watchConnection({ connection: this, daemon: this.daemon, listener: owner, socketLogger })
    this.registerHandler(OPCODE.AUTH.KEY, ({ jid }: { jid: string }) => owner.onBound(new JSJaCJID(jid)))
  }

  connected(): boolean {
    return this.socket.connected()
  }

  connecting(): boolean {
    return this.socket.connecting()
  }

  registerHandler<Packet>(event: string, handler: (packet: Packet) => unknown): void {
    this.socket.registerHandler(event, handler)
  }

  connect({ username, token, appType, identify }: IMLogin = {}): void {
    const { login } = this
    this.login = {
      ...(login ?? this.owner.getConfig().getConnectionArgObj()),
      username: username || login?.username,
      password: token || login?.password,
      appType: appType || login?.appType,
      clientIdentify: identify || login?.clientIdentify,
    }
    const { domain, resource } = this.login
    this.owner.onUser(new JSJaCJID(`${this.login.username}@${domain}/${resource}`))
    this.socket.connect(this.login)
  }

  disconnect(): void {
    this.daemon.stopPing(false)
    this.socket.disconnect()
  }

  send<Reply>(packet: JumpPacket, callback?: ReplyCallback<Reply>, data?: unknown): void {
    const user = this.connected() ? this.login?.username : this.owner.getUserNode()
    this.queue.add({ packet, callback: callback as ReplyCallback | undefined, data, user })
  }

  isQueued(id: string): boolean {
    return this.queue.isQueued(id)
  }

  onReceipts({ id }: { id?: string }): void {
    if (id) this.queue.remove(id)
  }

  doubt(): void {
    this.daemon.doubt()
  }

  /** While there is no connection the packet is lost here; messages come round again. */
  private handOver({ packet, callback, data, user }: QueueEntry): void {
    // What a user has not sent must not leave in the name of the next one.
    if (user !== this.login?.username) return
    const isPing = packet.opcode === OPCODE.PING.SEND
    if (isPing) this.daemon.setTimeout()
    this.socket.sendJumpPacket(packet, callback, data)
    if (!isPing) this.daemon.startPing()
  }
}
