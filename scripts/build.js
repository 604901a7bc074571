// Builds the pages, the preload scripts and the Node programs into dist, when a source changed.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const root = join(import.meta.dirname, '..')
const stampFile = join(root, 'dist/stamp')
const sources = [
  'constant',
  'platform',
  'app',
  'packages',
  'persistent_src',
  'package.json',
  'package-lock.json',
  'vite.config.ts',
  'vite.node.config.ts',
]

/** A digest of the sources' names, sizes and times: reading thousands of files would delay each start. */
function stamp() {
  const hash = createHash('sha1')
  const visit = path => {
    const found = statSync(path, { throwIfNoEntry: false })
    if (!found) return
    if (found.isDirectory())
      return readdirSync(path)
        .sort()
        .forEach(name => visit(join(path, name)))
    hash.update(`${path} ${found.size} ${found.mtimeMs}\n`)
  }
  sources.forEach(source => visit(join(root, source)))
  return hash.digest('hex')
}

export async function build() {
  const now = stamp()
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === now) return
  console.log('· building the client')
  const vite = await import('vite')
  const quiet = { logLevel: 'warn' }
  const preloads = readdirSync(join(root, 'app/preload')).filter(name => name.endsWith('.entry.ts'))
  await Promise.all([
    vite.build({ ...quiet, configFile: join(root, 'vite.config.ts') }),
    vite.build({ ...quiet, configFile: join(root, 'vite.node.config.ts') }),
    ...preloads.map(name =>
      vite.build({
        ...quiet,
        configFile: false,
        root,
        publicDir: false,
        build: {
          outDir: 'dist/preload',
          emptyOutDir: false,
          target: 'esnext',
          lib: {
            entry: join('app/preload', name),
            formats: ['iife'],
            name: '__preload',
            fileName: () => name.replace('.entry.ts', '.js'),
          },
        },
      }),
    ),
  ])
  mkdirSync(join(root, 'dist'), { recursive: true })
  writeFileSync(stampFile, now)
}

if (process.argv[1] === import.meta.filename) await build()
