// Builds the pages, the preload scripts and the Node programs into dist, when a source changed. Each build has a folder
// of its own, and dist leads to the newest: a client that runs keeps the files from which it was started.
import { createHash } from 'node:crypto'
import {
  lstatSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { basename, join, relative } from 'node:path'
import { alone, isAlive, removeFile } from './alone.js'
import { runStep } from './step.js'

const root = join(import.meta.dirname, '..')
const dist = join(root, 'dist')
const stampFile = join(dist, 'stamp')
const builds = join(root, '.cache/builds')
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

export const isBuilt = () => readText(stampFile) === stamp()

async function buildNow() {
  const now = stamp()
  if (readText(stampFile) === now) return
  const folder = join(builds, String(Date.now()))
  // In a process of its own: a client that starts from here keeps none of the compiler's memory.
  const compiler = [import.meta.filename, '--compile', folder]
  if (!(await runStep('building the client', process.execPath, compiler, { cwd: root }))) {
    rmSync(folder, { recursive: true, force: true })
    throw new Error('the client does not build')
  }
  writeFileSync(join(folder, 'stamp'), now)
  lead(folder)
  removeOldBuilds(folder)
}

export async function build() {
  if (!isBuilt()) await alone('building', 'builds the client', buildNow)
}

/** In one step where the system can: somebody may start a client in this moment. */
function lead(folder) {
  const link = `${dist}.new`
  removeFile(link)
  // Windows lets everybody make links of this kind.
  symlinkSync(relative(root, folder), link, 'junction')
  if (lstatSync(dist, { throwIfNoEntry: false })?.isDirectory())
    renameSync(dist, join(builds, `${basename(folder)}-before`))
  // Windows puts nothing in the place of a folder, or of a link to one.
  else if (process.platform === 'win32') removeFile(dist)
  renameSync(link, dist)
}

/** Notes that this process runs from the newest build. */
export const useBuild = () => writeFileSync(join(dist, `used-by-${process.pid}`), '')

const isUsed = folder =>
  readdirSync(folder).some(name => name.startsWith('used-by-') && isAlive(Number(name.slice(8))))

/** Clients that tests start leave no note, and are gone within the hour. */
function removeOldBuilds(newest) {
  const limit = Date.now() - 3_600_000
  for (const name of readdirSync(builds)) {
    const folder = join(builds, name)
    if (folder === newest || statSync(folder).mtimeMs > limit || isUsed(folder)) continue
    rmSync(folder, { recursive: true, force: true })
  }
}

async function compile(folder) {
  const vite = await import('vite')
  const common = { logLevel: 'warn', root, publicDir: false }
  const withConfig = (file, outDir) =>
    vite.build({ logLevel: 'warn', configFile: join(root, file), build: { outDir: join(folder, outDir) } })
  const preloads = ['app/preload', 'platform/runtime/inPage'].flatMap(folder =>
    readdirSync(join(root, folder))
      .filter(name => name.endsWith('.entry.ts'))
      .map(name => join(folder, name)),
  )
  await Promise.all([
    // The assistant's pages lie among the others, whose build empties the folder first.
    withConfig('vite.config.ts', 'renderer').then(() => withConfig('vite.vpa.config.ts', 'renderer/vpa')),
    withConfig('vite.node.config.ts', 'main'),
    // It replaces the shell's files, so it shares none with it.
    vite.build({
      ...common,
      configFile: false,
      build: {
        ssr: 'app/update/index.ts',
        outDir: join(folder, 'update'),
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
          outDir: join(folder, 'preload'),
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
}

if (process.argv[1] === import.meta.filename) {
  const [, , option, folder] = process.argv
  await (option === '--compile' ? compile(folder) : build())
}
