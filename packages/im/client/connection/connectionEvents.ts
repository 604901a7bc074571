/*
 * Links the events of the connection to the client object and to the heartbeat. An open connection
 * starts the pings, each `packet_in` counts as a sign of life, and an error or a close stops them.
 * Error codes are sorted here: those in the table go to a call of their own, the others to
 * `onConnectError`.
 */
import type { Logger } from '#common/logger'
import type { ConnectionError, KWIMConnection } from '../types'
import type { KWIMConnectDaemon } from './heartbeat'
import { packetForLog } from './secrets'
import type { JSJaCError } from './webSocketConnection'

/** What the client object is told of the connection. */
export interface ConnectionListener {
  onOpened(): void
  onClosed(): void
  onStatusChanged(status: string): void
  onConnectError(error: ConnectionError): void
  onAuthError(error: ConnectionError): void
  onServerError(error: ConnectionError): void
  onConflicted(error: ConnectionError): void
  onClientKickout(error: ConnectionError): void
  onUpdatePassword(error: ConnectionError): void
}

interface Outcome {
  /**
   * Only names of listener methods that take a `ConnectionError` stand here, which lets `report`
   * call them by name.
   */
  call: 'onAuthError' | 'onServerError' | 'onConflicted' | 'onClientKickout' | 'onUpdatePassword'
  message: string
}

/** Refusals of the server that no new connection would mend. */
const outcomes: Record<number, Outcome> = {
  401: { call: 'onAuthError', message: '用户名或密码错误' },
  403: { call: 'onServerError', message: '服务器拒绝访问' },
  409: { call: 'onConflicted', message: '连接冲突' },
  4010: { call: 'onClientKickout', message: '被客户端踢掉' },
  4011: { call: 'onUpdatePassword', message: '修改密码' },
}

interface Outside {
  connection: Pick<KWIMConnection, 'registerHandler'>
  daemon: KWIMConnectDaemon
  listener: ConnectionListener
  socketLogger: Logger
}

/** Turns the events of the connection into calls of the client object, and minds the heartbeat. */
export function watchConnection({ connection, daemon, listener, socketLogger }: Outside): void {
  // The heartbeat is stopped before the listener hears of the error, so a connection that the
  // listener starts is not robbed of its pings afterwards.
  const report = (code: string | number) => {
    daemon.stopPing(false)
    // The code may come as text: `'409'` finds the entry of 409. One that is no number finds none
    // and is passed on as it came.
    const outcome = outcomes[Number(code)]
    if (outcome) listener[outcome.call]({ errorCode: Number(code), message: outcome.message })
    else listener.onConnectError({ errorCode: code, message: '连接失败' })
  }
  socketLogger.info({ message: '注册连接事件处理器' })
  connection.registerHandler('onConnect', () => {
    listener.onOpened()
    // Only this call marks the link as online; until then `startPing` plans nothing.
    daemon.startPing(true)
  })
  connection.registerHandler('onError', (err: JSJaCError) => {
    socketLogger.error({ message: '连接错误', extra: { err } })
    report(err.code)
  })
  connection.registerHandler('onDisconnect', () => {
    listener.onClosed()
    daemon.stopPing(false)
  })
  connection.registerHandler('onStatusChanged', (status: string) => listener.onStatusChanged(status))
  connection.registerHandler('streamError', (packet: { code: string | number }) => {
    socketLogger.error({ message: '流错误', extra: { packet: packetForLog(packet) } })
    report(packet.code)
  })
  // A faulty packet is only logged; the link and its heartbeat go on.
  connection.registerHandler('packetError', packet => {
    socketLogger.error({ message: '报文错误', extra: { packet: packetForLog(packet) } })
  })
  connection.registerHandler('packet_in', () => daemon.pong())
}
