/*
 * Builds a chat client that talks to a running service over real sockets and HTTP, while its own
 * timers follow a played clock. Call `signIn` before operations that need the connection; `ask`
 * then turns an operation with callbacks into a promise.
 */
import { WebSocket } from 'ws'
import { FakeClock } from '#common/testing/fakeClock'
import { until } from '#common/testing/until'
import { plainHttp } from '#http/plainHttp'
import { tenantSessionCache } from '#http/tenantSession'
import { send } from '#http/transport'
import type { Service } from '#service'
import { createHttpIM } from '../requests/httpIM'
import type { IMOptions, IMSurroundings } from '../types'
import { socketOpener } from '../webSocket'
import type { OperationName } from './serviceClient'
import { createTestClient } from './testClient'

/** The client of a member of the sample company, at the local service. Without a clock of its own, time is played. */
export function createMember(
  service: Service,
  member: number,
  hooks: IMOptions = {},
  given: Partial<IMSurroundings> = {},
) {
  // The client takes host and port of its socket separately.
  const { hostname, port } = new URL(service.url)
  // This clock is separate from the client's, so advancing `clock` does not move the time of the
  // HTTP sessions.
  const httpIM = createHttpIM({
    transport: send,
    sessions: tenantSessionCache,
    clock: new FakeClock(),
    logger: { debug() {}, info() {}, warn() {}, error() {} },
  })
  // The caller's hooks and surroundings are spread last, so they replace the defaults here.
  const client = createTestClient(
    { onLine: (_, proceed) => proceed(), ...hooks },
    {
      given: {
        openSocket: socketOpener(WebSocket),
        httpIM,
        plainHttp,
        imDomain: service.settings.imDomain,
        ...given,
      },
      sdk: { wsurl: hostname, wsport: port, origin: { im: service.url, dovHost: service.url } },
    },
  )
  const { chat, clock } = client

  /** Waits until the connection has a status. */
  const status = (expected: string) =>
    until(`the status ${expected}`, () => chat.getConnectStatus() === expected)

  async function signIn() {
    const { imToken, expiration } = service.control.tokens(member)
    chat.login({ username: String(member), token: imToken, expiration, appType: 8 })
    await status('connected')
  }

  /** Calls an operation and lets time pass until it has answered. Rejects with what `error` hears. */
  async function ask<Result>(name: OperationName, options: object = {}): Promise<Result> {
    const operation = chat[name] as (options: object) => void
    // Holds a function rather than the result, so that a result of undefined still counts as an
    // answer.
    let answer: (() => Result) | undefined
    operation({
      ...options,
      // Placed after the options, so callbacks passed in them are replaced.
      success(result: Result) {
        answer = () => result
      },
      // Throws only when read below, so the rejection reaches the caller of `ask` and not the
      // client's code.
      error(reason: unknown) {
        answer = () => {
          throw new Error(JSON.stringify(reason))
        }
      },
    })
    // Every check plays another 200 ms, which lets queued or delayed requests go out.
    const read = await until(name, () => {
      clock.advance(200)
      return answer
    })
    return read()
  }

  return { ...client, httpIM, signIn, status, ask }
}
