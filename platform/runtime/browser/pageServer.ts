import { readFileSync, realpathSync, statSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join, sep } from 'node:path'
import { mediaType } from '#runtime/requests/mediaType'

export interface PageServer {
  readonly port: number
  close(): Promise<void>
}

/** Files that the server makes up itself, by path. */
export type FixedFiles = ReadonlyMap<string, { type: string; body: string | Buffer }>

/**
 * Serves the client's pages on loopback: the static files of one folder and nothing else. The port is open to
 * every program of this machine, so nothing that is worth a secret may ever lie in the folder.
 */
export async function servePages(
  pages: string,
  hosts: readonly string[],
  fixed: FixedFiles,
): Promise<PageServer> {
  const source = /^https?:/.test(pages) ? forward(pages) : folder(pages)
  const server = createServer((request, response) => {
    const known = [...hosts, `127.0.0.1:${port}`].includes(request.headers.host ?? '')
    // Another host name here is a web page that has pointed its own name at this machine.
    if (!known || (request.method !== 'GET' && request.method !== 'HEAD')) return refuse(response, 403)
    const { url: path = '/' } = request
    if (!URL.canParse(path, 'http://pages')) return refuse(response, 404)
    const url = new URL(path, 'http://pages')
    const made = fixed.get(url.pathname)
    if (made) return void response.writeHead(200, { 'content-type': made.type }).end(made.body)
    source(url, response).catch(() => refuse(response, 404))
  })
  server.keepAliveTimeout = 60_000
  await new Promise<void>((done, fail) => server.once('error', fail).listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  return {
    port,
    close: () =>
      new Promise(done => {
        server.close(() => done())
        server.closeAllConnections()
      }),
  }
}

function refuse(response: ServerResponse, status: number) {
  if (response.headersSent) return response.destroy()
  response.writeHead(status).end()
}

/** Read in one go: the files are small, and each step through another thread would keep a starting page waiting. */
function folder(path: string) {
  const root = realpathSync.native(path)
  return async (url: URL, response: ServerResponse) => {
    const file = realpathSync.native(join(root, decodeURIComponent(url.pathname)))
    if (!file.startsWith(root + sep) || !statSync(file).isFile()) throw new Error('no file of the folder')
    const body = readFileSync(file)
    response.writeHead(200, {
      'content-type': mediaType(extname(file)),
      'content-length': body.length,
      'cache-control': 'no-cache',
    })
    response.end(body)
  }
}

/** A development server stands behind the same address, so that pages behave as in the built client. */
function forward(base: string) {
  return async (url: URL, response: ServerResponse) => {
    const answer = await fetch(new URL(url.pathname + url.search, base), { headers: { accept: '*/*' } })
    response.writeHead(answer.status, {
      'content-type': answer.headers.get('content-type') ?? 'text/plain',
      'cache-control': 'no-cache',
    })
    response.end(Buffer.from(await answer.arrayBuffer()))
  }
}
