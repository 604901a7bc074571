// The development server of the pages.
import { join } from 'node:path'

export async function servePages() {
  const vite = await import('vite')
  const server = await vite.createServer({
    configFile: join(import.meta.dirname, '../vite.config.ts'),
    logLevel: 'warn',
    server: { host: '127.0.0.1' },
  })
  await server.listen()
  return server.resolvedUrls.local[0]
}
