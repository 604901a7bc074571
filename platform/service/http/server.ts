import { type IncomingMessage, type RequestListener, type ServerResponse, createServer } from 'node:http'
import type { Duplex } from 'node:stream'
import { own } from '#common/json'
import type { Received } from './call'
import { Refusal, type Reply, StreamedReply, json } from './reply'

const bodyLimit = 512 * 1024 * 1024

async function readBody(request: IncomingMessage): Promise<Buffer> {
  const parts: Buffer[] = []
  let size = 0
  for await (const part of request as AsyncIterable<Buffer>) {
    size += part.length
    if (size > bodyLimit) throw new Refusal(413, '请求体过大', undefined, 413)
    parts.push(part)
  }
  return Buffer.concat(parts)
}

async function receive(request: IncomingMessage): Promise<Received> {
  const address = new URL(`http://service${(request.url ?? '/').replace(/^\/*/, '/')}`)
  return {
    method: request.method ?? 'GET',
    // some addresses are joined with one slash too many
    path: address.pathname.replace(/\/{2,}/g, '/'),
    query: Object.fromEntries(address.searchParams),
    headers: request.headers,
    body: await readBody(request),
  }
}

async function stream(response: ServerResponse, { status, headers, parts }: StreamedReply) {
  response.writeHead(status, headers).flushHeaders()
  try {
    for await (const part of parts) {
      if (!response.destroyed) response.write(part)
    }
    response.end()
  } catch {
    // the status has gone out already: only a broken connection says that something is missing
    response.destroy()
  }
}

function send(response: ServerResponse, reply: Reply) {
  if (reply instanceof StreamedReply) return stream(response, reply)
  const { status, headers, body } = reply
  response.writeHead(status, { ...headers, 'Content-Length': Buffer.byteLength(body) })
  response.end(body)
}

/** Programs that answer by themselves, by the first name of their paths. */
export type Applications = Record<string, RequestListener>

const carriesFile = ({ headers }: IncomingMessage) =>
  /^(multipart\/form-data|application\/octet-stream)/.test(headers['content-type'] ?? '')

/** What the server would do by itself, but for `uploads`: a slow line has them for longer than any other request. */
function refuseFaulty(uploads: WeakSet<Duplex>) {
  return ({ code }: NodeJS.ErrnoException, socket: Duplex) => {
    const isLate = code === 'ERR_HTTP_REQUEST_TIMEOUT'
    if (isLate && uploads.has(socket)) return
    const status = isLate ? '408 Request Timeout' : '400 Bad Request'
    if (socket.writable) socket.write(`HTTP/1.1 ${status}\r\nConnection: close\r\n\r\n`)
    socket.destroy()
  }
}

/** An HTTP server on loopback that answers each request with what `answer` makes of it. */
export function createHttpServer(
  answer: (received: Received) => Promise<Reply>,
  applications: Applications = {},
) {
  const uploads = new WeakSet<Duplex>()
  const server = createServer((request, response) => {
    if (carriesFile(request)) uploads.add(request.socket)
    else uploads.delete(request.socket)
    const application = own(applications, /^\/([^/?]*)/.exec(request.url ?? '')?.[1] ?? '')
    if (application) return application(request, response)
    void (async () => {
      let reply: Reply
      try {
        reply = await answer(await receive(request))
      } catch (error) {
        const refusal = error instanceof Refusal ? error : undefined
        if (!refusal) console.error(`请求处理异常 ${request.method} ${request.url?.split('?')[0]}`, error)
        reply = json(
          { code: refusal?.code ?? 500, message: refusal?.message ?? '服务异常' },
          refusal?.status ?? 500,
        )
      }
      await send(response, reply)
    })()
  })
  return server.on('clientError', refuseFaulty(uploads))
}
