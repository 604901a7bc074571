import type { LogRecord, Logger } from '#common/logger'
import { FakeClock } from '#common/testing/fakeClock'
import { createChat } from '../chat'
import type { HttpIM, IMOptions, IMRequestOptions, IMSurroundings, MessageRow, SDKOptions } from '../types'
import { FakeServer } from './fakeServer'

export interface SentRequest extends IMRequestOptions {
  method: string
  url: string
  body?: unknown
}

/** Answers every request with what `reply` gives, and keeps the requests. */
export class FakeHttp implements HttpIM {
  readonly requests: SentRequest[] = []
  token = ''
  onTokenExpired = () => {}
  reply: (request: SentRequest) => unknown = () => ({})

  get = this.call('GET')
  delete = this.call('DELETE')
  head = this.call('HEAD')
  post = this.callWithBody('POST')
  put = this.callWithBody('PUT')

  init({ onTokenExpired }: { onTokenExpired: () => void }): void {
    this.onTokenExpired = onTokenExpired
  }

  setToken(token: string): void {
    this.token = token
  }

  private call(method: string) {
    return async <Reply>(url: string, options: IMRequestOptions = {}) =>
      this.answer({ method, url, ...options }) as Reply
  }

  private callWithBody(method: string) {
    return async <Reply>(url: string, body?: unknown, options: IMRequestOptions = {}) =>
      this.answer({ method, url, body, ...options }) as Reply
  }

  private answer(request: SentRequest): unknown {
    this.requests.push(request)
    return this.reply(request)
  }
}

export interface LoggedLine extends LogRecord {
  level: keyof Logger
}

function keepLines(lines: LoggedLine[]): Logger {
  const write = (level: keyof Logger) => (record: LogRecord) => void lines.push({ level, ...record })
  return { debug: write('debug'), info: write('info'), warn: write('warn'), error: write('error') }
}

/**
 * A client of member 1001 on a server, a clock and an HTTP client that the test plays. `given` puts real parts in
 * their place, and `sdk` the addresses that these need.
 */
export function createTestClient(
  options: IMOptions = {},
  { given, sdk }: { given?: Partial<IMSurroundings>; sdk?: SDKOptions } = {},
) {
  const server = new FakeServer()
  const clock = new FakeClock()
  const http = new FakeHttp()
  const lines: LoggedLine[] = []
  const rows: MessageRow[] = []
  const events = new EventTarget()
  const keepRows: IMSurroundings['insertMessage'] = async added => void rows.push(...[added].flat())
  const logger = keepLines(lines)
  const chat = createChat({
    openSocket: server.openSocket,
    httpIM: http,
    plainHttp: { post: () => Promise.reject(new Error('no network')) },
    clock,
    logger,
    socketLogger: logger,
    insertMessage: keepRows,
    insertOrUpdateMsg: keepRows,
    getAccessToken: () => 'access-token',
    imDomain: 'im.test',
    secure: false,
    events,
    ...given,
  })
  chat.initSDK({
    clientMark: 'pc',
    wsurl: 'im.test',
    wsport: 5225,
    app: 'zeq',
    etp: 'drumlet',
    origin: { im: 'https://im.test/', dovHost: 'https://portal.test' },
    ...sdk,
  })
  chat.init(options)
  return {
    chat,
    server,
    clock,
    http,
    lines,
    rows,
    events,
    /** Signs in; the presence that follows every login is taken off the link. */
    login() {
      chat.login({ username: '1001', token: 'im-token', expiration: clock.now() + 86_400_000, appType: 8 })
      server.link.accept()
      clock.advance(1000)
      server.link.takeSent()
    },
  }
}

export type TestClient = ReturnType<typeof createTestClient>
