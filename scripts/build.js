// Builds the pages, the preload scripts and the Node programs into dist, when a source changed.
import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { runStep } from './step.js'

const root = join(import.meta.dirname, '..')
const stampFile = join(root, 'dist/stamp')
const lockFile = join(root, '.cache/building')
const sources = [
  'constant',
  'platform',
  'app',
  'packages',
  'persistent_src',
  'package.json',
  'package-lock.json',
  'vite.config.ts',
  'vite.vpa.config.ts',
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
    if (path.endsWith('.test.ts')) return
    hash.update(`${path} ${found.size} ${found.mtimeMs}\n`)
  }
  sources.forEach(source => visit(join(root, source)))
  return hash.digest('hex')
}

function readText(file) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

function isAlive(pid) {
  try {
    process.kill(pid, 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}

/** Two clients started side by side build once. */
async function lock() {
  mkdirSync(join(root, '.cache'), { recursive: true })
  for (let waited = false; ; await sleep(100)) {
    try {
      writeFileSync(lockFile, String(process.pid), { flag: 'wx' })
      return
    } catch (error) {
      if (error.code !== 'EEXIST') throw error
    }
    const holder = Number(readText(lockFile))
    if (holder && !isAlive(holder)) rmSync(lockFile, { force: true })
    else if (!waited) console.log('· waiting for another start that builds the client')
    waited = true
  }
}

export async function build() {
  if (readText(stampFile) === stamp()) return
  await lock()
  try {
    const now = stamp()
    if (readText(stampFile) === now) return
    // In a process of its own: a client that starts from here keeps none of the compiler's memory.
    if (
      !(await runStep('building the client', process.execPath, [import.meta.filename, '--compile'], {
        cwd: root,
      }))
    ) {
      throw new Error('the client does not build')
    }
    writeFileSync(stampFile, now)
  } finally {
    rmSync(lockFile, { force: true })
  }
}

/** A client that runs meanwhile still loads parts of the build it started from, so these stay for a day. */
function removeOldParts(folder) {
  const limit = Date.now() - 24 * 3_600_000
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    const file = join(entry.parentPath, entry.name)
    if (entry.isFile() && statSync(file).mtimeMs < limit) rmSync(file)
  }
}

async function compile() {
  const vite = await import('vite')
  const common = { logLevel: 'warn', root, publicDir: false }
  const preloads = ['app/preload', 'platform/runtime/page'].flatMap(folder =>
    readdirSync(join(root, folder))
      .filter(name => name.endsWith('.entry.ts'))
      .map(name => join(folder, name)),
  )
  await Promise.all([
    // The assistant's pages lie among the others, whose build empties the folder first.
    vite
      .build({ logLevel: 'warn', configFile: join(root, 'vite.config.ts') })
      .then(() => vite.build({ logLevel: 'warn', configFile: join(root, 'vite.vpa.config.ts') })),
    vite.build({ logLevel: 'warn', configFile: join(root, 'vite.node.config.ts') }),
    // It replaces the shell's files, so it shares none with it.
    vite.build({
      ...common,
      configFile: false,
      build: {
        ssr: 'app/update/index.ts',
        outDir: 'dist/update',
        target: 'node20',
        minify: false,
        rollupOptions: { output: { codeSplitting: false } },
      },
    }),
    ...preloads.map(entry =>
      vite.build({
        ...common,
        configFile: false,
        build: {
          outDir: 'dist/preload',
          emptyOutDir: false,
          target: 'esnext',
          lib: {
            entry,
            formats: ['iife'],
            name: '__preload',
            fileName: () => basename(entry).replace('.entry.ts', '.js'),
          },
        },
      }),
    ),
  ])
  removeOldParts(join(root, 'dist'))
}

if (process.argv[1] === import.meta.filename) await (process.argv.includes('--compile') ? compile() : build())
