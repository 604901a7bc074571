// The development server of the pages. They reach it through the client's own address, so the way back for
// changes is told to them.
import { join } from 'node:path'

export async function servePages() {
  const vite = await import('vite')
  const server = await vite.createServer({
    configFile: join(import.meta.dirname, '../vite.config.ts'),
    logLevel: 'warn',
    server: { host: '127.0.0.1', ws: { protocol: 'ws', host: '127.0.0.1' } },
  })
  await server.listen()
  return server.resolvedUrls.local[0]
}
