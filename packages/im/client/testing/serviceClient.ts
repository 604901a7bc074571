import { FakeClock } from '#common/testing/fakeClock'
import { connectService, startRecorder } from '#http/testing/recorder'
import { tenantSessionCache } from '#http/tenantSession'
import { send } from '#http/transport'
import type { KWIMChat } from '../chat'
import { createHttpIM } from '../requests/httpIM'
import type { IMOptions } from '../types'
import { createTestClient } from './testClient'

/** The client's operations that take one record. */
export type OperationName = {
  [Name in keyof KWIMChat]: KWIMChat[Name] extends (options: never) => void ? Name : never
}[keyof KWIMChat]

const abbreviations = [
  ['/sysadmin/rest/user/drumlet/zeq/1001/', '~/'],
  ['/sysadmin/rest/user/drumlet/zeq/', '/'],
  ['.zeq.drumlet@conference.im.test', '@group'],
  ['.zeq.drumlet@pubaccount.im.test', '@account'],
  ['.zeq.drumlet@im.test', '@user'],
  ['token=im-token', 'token'],
] as const

/** Text with short names for what every request repeats: "~/room/g1@group?token". */
export const brief = (text: string) =>
  abbreviations.reduce((short, [long, name]) => short.replaceAll(long, name), text)

/**
 * Member 1001, signed in, with an HTTP service on loopback that keeps what it was asked and a connection that the
 * test plays.
 */
export async function startServiceClient(hooks: IMOptions = {}) {
  const service = await startRecorder(() => ({ body: {} }))
  connectService(service.url)
  const httpIM = createHttpIM({
    transport: send,
    sessions: tenantSessionCache,
    clock: new FakeClock(),
    logger: { debug() {}, info() {}, warn() {}, error() {} },
  })
  const origin = { im: service.url, dovHost: service.url }
  const client = createTestClient(hooks, { given: { httpIM }, sdk: { origin } })
  client.login()

  /** Calls an operation. Resolves with the callback that came first, and what it was given. */
  function call(name: OperationName, options: object = {}): Promise<unknown[]> {
    const operation = client.chat[name] as (options: object) => void
    return new Promise(done => {
      const tell =
        (callback: string) =>
        (...values: unknown[]) =>
          done([callback, ...values])
      operation({ ...options, success: tell('success'), error: tell('error') })
    })
  }

  /** The requests since the last call, each as one line with its body. */
  function takeRequests() {
    return service.requests.splice(0).map(({ method, path, query, body, headers }) => {
      if (headers.authorization !== 'im-token') throw new Error(`no IM token in the request of ${path}`)
      const values = Object.entries(query).map(([name, value]) => `${name}=${value}`)
      const address = [path, values.join('&')].filter(Boolean).join('?')
      return brief(`${method} ${address} ${body === '' ? '' : JSON.stringify(body)}`).trim()
    })
  }

  /** The packets since the last call, without the ids that are made at random. */
  function takePackets(): [opcode: number, content: unknown][] {
    client.clock.advance(200)
    return client.server.link.takeSent().map(({ opcode, content }) => {
      const { id, ...rest } = content as { id?: string }
      lastId = id
      return [opcode, JSON.parse(brief(JSON.stringify(rest)))]
    })
  }
  let lastId: string | undefined

  /** Answers the packet that `takePackets` gave last. */
  const answerPacket = (opcode: number, reply: object) =>
    client.server.link.deliver(opcode, { id: lastId, ...reply })

  return { ...client, service, call, takeRequests, takePackets, answerPacket }
}

export type ServiceClient = Awaited<ReturnType<typeof startServiceClient>>
