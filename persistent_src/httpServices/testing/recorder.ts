import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { UserInfo } from '#common/userInfo'
import { appConfig } from '#common/appConfig'
import { type BridgedStore, emptyStore, vuexBridge } from '#common/vuexBridge'
import { type ServiceHooks, init } from '#http/hooks'

export interface Recorded {
  method: string
  path: string
  query: Record<string, string>
  headers: Record<string, string>
  /** Parsed when it is JSON. */
  body: unknown
}

interface Reply {
  status?: number
  body?: unknown
  /** Milliseconds before the answer. */
  delay?: number
}

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/** A service on loopback that keeps what it was asked and answers what the test says. */
export async function startRecorder(answer: (request: Recorded) => Reply = () => ({ body: { code: 0 } })) {
  const requests: Recorded[] = []
  const server = createServer((request, response) => {
    void (async () => {
      const parts: Buffer[] = []
      for await (const part of request) parts.push(part as Buffer)
      const address = new URL(`http://recorder${request.url}`)
      const recorded = {
        method: request.method ?? '',
        path: address.pathname,
        query: Object.fromEntries(address.searchParams),
        headers: request.headers as Record<string, string>,
        body: parsed(Buffer.concat(parts).toString()),
      }
      requests.push(recorded)
      const { status = 200, body, delay = 0 } = recorder.answer(recorded)
      await new Promise(done => setTimeout(done, delay))
      response.writeHead(status)
      response.end(typeof body === 'string' ? body : JSON.stringify(body))
    })().catch(error => {
      // who stops an upload in the middle leaves nothing to answer
      if (request.complete) throw error
    })
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const recorder = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    requests,
    answer,
    stop: () =>
      new Promise(done => {
        server.closeAllConnections()
        server.close(done)
      }),
  }
  return recorder
}

/** Makes the service layer talk to an address as a page does: with a signed-in user and its hooks. */
export function connectService(
  url: string,
  userInfo: UserInfo = { member_id: '1001', tenant_id: 'home' },
  store: Partial<BridgedStore> = {},
  hooks: Partial<ServiceHooks> = {},
) {
  appConfig.dovHost = url
  vuexBridge.connect({
    ...emptyStore,
    userInfo,
    ...store,
  })
  init({ onTokenExpired: () => {}, toast: () => {}, ...hooks })
}
