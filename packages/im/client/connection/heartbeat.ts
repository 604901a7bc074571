import type { Clock } from '#common/clock'
import type { Logger } from '#common/logger'
import { JumpPacket } from '../frame'
import { OPCODE } from '../opcode'
import type { ConnectionError, KWIMConfiguration } from '../types'

interface Outside {
  clock: Clock
  socketLogger: Logger
  pace: KWIMConfiguration['PING']
  connected(): boolean
  send(packet: JumpPacket): void
  onConnectError(error: ConnectionError): void
}

const LINK_LOST: ConnectionError = { errorCode: 408, message: '连接失败' }

const nothing = () => {}

/** Asks the server for a sign of life when the link is quiet, and reports the link lost when none comes. */
export class KWIMConnectDaemon {
  /** From a login until the connection fails or is closed. */
  private isOnline = false
  /** A ping is queued or waits for its answer. */
  private sending = false
  private lastPongTime: number
  private cancelPing = nothing
  private cancelTimeout = nothing

  constructor(private readonly outside: Outside) {
    this.lastPongTime = outside.clock.now()
  }

  startPing(online?: boolean): void {
    if (online === true) this.isOnline = true
    if (this.outside.connected()) this.ping()
    else this.stopPing()
  }

  /** `false` marks the link as gone; a ping on its way is forgotten then, and the next link starts afresh. */
  stopPing(online?: boolean): void {
    if (online === false) this.isOnline = this.sending = false
    this.cancelPing()
    this.cancelPing = nothing
    this.cancelTimeout()
  }

  /** Any packet is a sign of life. */
  pong(): void {
    this.lastPongTime = this.outside.clock.now()
    if (!this.isOnline) return this.stopPing()
    // what is planned looks then how long the link has been quiet
    if (this.cancelPing !== nothing) return
    this.sending = false
    this.ping()
  }

  /** The ping leaves now: from here on the answer is waited for. */
  setTimeout(): void {
    if (!this.isOnline) return this.stopPing()
    this.cancelTimeout()
    this.cancelTimeout = this.outside.clock.after(this.outside.pace.TIMEOUT, () => this.timeoutHandler())
  }

  /** The service has answered another way what the link did not bring there: one that is quiet as well is dead. */
  doubt(): void {
    if (this.isOnline && this.sending && this.timeToPing() <= 0) this.timeoutHandler()
  }

  /** How long the link may still be quiet. */
  private timeToPing(): number {
    // the system's clock may have been set back meanwhile
    return this.outside.pace.INTERVAL - Math.abs(this.outside.clock.now() - this.lastPongTime)
  }

  private ping(): void {
    if (!this.isOnline) return this.stopPing()
    if (this.sending) return
    this.stopPing()
    const wait = this.timeToPing()
    if (wait > 0) {
      this.cancelPing = this.outside.clock.after(wait, () => this.ping())
      return
    }
    this.sending = true
    try {
      this.outside.send(new JumpPacket(null, OPCODE.PING.SEND))
    } catch (err) {
      this.sending = false
      this.stopPing()
      this.outside.socketLogger.error({ message: '心跳发送失败', extra: { err } })
      this.outside.onConnectError(LINK_LOST)
    }
  }

  private timeoutHandler(): void {
    this.sending = false
    this.stopPing()
    this.outside.socketLogger.error({ message: '心跳超时' })
    this.outside.onConnectError(LINK_LOST)
  }
}
