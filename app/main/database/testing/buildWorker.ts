import { mkdtempSync, mkdirSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { build } from 'vite'

const root = resolve(import.meta.dirname, '../../../..')

/** The worker's program as Node runs it. */
export async function buildWorker() {
  const cache = join(root, '.cache')
  mkdirSync(cache, { recursive: true })
  const folder = mkdtempSync(join(cache, 'database-worker-'))
  await build({
    root,
    configFile: false,
    logLevel: 'error',
    publicDir: false,
    build: { ssr: 'app/main/database/worker.ts', outDir: folder, target: 'node20' },
  })
  return { scriptFile: join(folder, 'worker.js'), remove: () => rmSync(folder, { recursive: true }) }
}
