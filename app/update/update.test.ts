import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { beforeEach, expect, it } from 'vitest'
import { type UpdateManifest, belongsTo, groupNames } from '#main/update/manifest'
import { createUpdateFs } from '#main/update/updateFs'
import { createUpdateLog } from '#main/update/updateLog'
import { FileUpdater } from './FileUpdater'

type Files = Record<string, string>

let folder: string
/** What the publisher's server has. */
let remote: Files
let fetched: string[]
let said: unknown[]
/** Installed files that nothing can be written over. */
let locked: Set<string>
/** Bytes that the disk holds. */
let room: number
const used = () =>
  (readdirSync(folder, { recursive: true }) as string[])
    .filter(name => /^(update\/)?(resources|backup)\//.test(name))
    .map(name => statSync(join(folder, name)))
    .reduce((sum, entry) => sum + (entry.isFile() ? entry.size : 0), 0)

const at = (key: string) => join(folder, 'resources', key)
function install(files: Files) {
  for (const [key, content] of Object.entries(files)) {
    mkdirSync(dirname(at(key)), { recursive: true })
    writeFileSync(at(key), content)
  }
}
const installed = (...keys: string[]) =>
  keys.map(key => (existsSync(at(key)) ? readFileSync(at(key), 'utf8') : undefined))

function manifestOf(files: Files, dateTime = '2026-01-01'): UpdateManifest {
  const groups = groupNames.map(name => {
    const own = Object.entries(files).filter(([key]) => belongsTo(name, key))
    const entries = own.map(([key, content]) => {
      const digest = createHash('sha256').update(content).digest('hex')
      return [key, { size: content.length, digest }]
    })
    return [name, { size: 0, files: Object.fromEntries(entries) }]
  })
  return {
    version: '9.0.0',
    buildVersion: 1,
    dateTime,
    publicPath: 'http://r/',
    ...Object.fromEntries(groups),
  }
}

function updaterFor(manifest: UpdateManifest, quiet = false) {
  const log = createUpdateLog(join(folder, 'log'))
  const fs = createUpdateFs(log)
  return new FileUpdater(
    {
      userData: folder,
      resources: join(folder, 'resources'),
      quiet,
      log,
      fs: {
        ...fs,
        copyFileSync: (from, to) =>
          !locked.has(to) && used() + statSync(from).size <= room && fs.copyFileSync(from, to),
      },
      send: ({ type }) => void (type === 'progress' || said.push(type)),
      exit: type => void said.push(type ?? 'gone'),
      async downloadFile(url, path) {
        const key = new URL(url).pathname.replace(/^\/\w+/, '')
        fetched.push(key)
        mkdirSync(dirname(path), { recursive: true })
        writeFileSync(path, remote[key] ?? '')
        return remote[key]?.length ?? 0
      },
    },
    manifest,
  )
}

const old = {
  '/app/main/index.js': 'old shell',
  '/app/main/gone.js': 'gone',
  '/app/package.json': '{}',
  '/app/renderer/index.html': 'old page',
}
const next = {
  '/app/main/index.js': 'new shell',
  '/app/main/added.js': 'added',
  '/app/package.json': '{}',
  '/app/renderer/index.html': 'new page',
}
const keys = [...new Set([...Object.keys(old), ...Object.keys(next)])]
const all = (files: Files) => keys.map(key => files[key])

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'updater-'))
  remote = { ...next }
  fetched = []
  said = []
  locked = new Set()
  room = Infinity
  install(old)
})

it('fetches what has changed, and replaces it when the user says so', async () => {
  const updater = updaterFor(manifestOf(next))
  await updater.start()
  expect([fetched.toSorted(), said, installed(...keys)]).toEqual([
    ['/app/main/added.js', '/app/main/index.js', '/app/renderer/index.html'],
    ['ready'],
    all(old),
  ])
  // the next run has all files already
  await updaterFor(manifestOf(next)).start()
  expect([fetched.length, said]).toEqual([3, ['ready', 'ready']])
  updater.upgradeNow()
  expect(installed(...keys)).toEqual(all(next))
  expect(said.slice(2)).toEqual(['relaunch', '增量更新'])
  expect(existsSync(join(folder, 'update/compare.json'))).toBe(false)
})

it('finishes at the next start what was left for it', async () => {
  const updater = updaterFor(manifestOf(next))
  await updater.start()
  updater.upgradeNext()
  expect(installed('/app/main/index.js', '/app/renderer/index.html')).toEqual(['new shell', 'old page'])
  const left = JSON.parse(readFileSync(join(folder, 'update/update.json'), 'utf8')) as UpdateManifest
  await updaterFor(left, true).start()
  expect([installed(...keys), said]).toEqual([all(next), ['ready', 'relaunch', '增量更新']])
})

it.each<[string, () => void]>([
  ['is damaged on its way', () => (remote['/app/main/added.js'] = 'ADDED')],
  ['does not come', () => delete remote['/app/main/added.js']],
  ['cannot be replaced', () => locked.add(at('/app/renderer/index.html'))],
  ['finds no room on the disk', () => (room = 66)],
])('leaves the old client whole when a file %s', async (_name, spoil) => {
  spoil()
  await updaterFor(manifestOf(next), true).start()
  expect([installed(...keys), said]).toEqual([all(old), ['全量更新']])
  expect(existsSync(join(folder, 'update/update.json'))).toBe(false)
})

it('begins anew for another release, and ends when there is nothing to do', async () => {
  await updaterFor(manifestOf(next)).start()
  remote['/app/main/index.js'] = 'newer shell'
  await updaterFor(manifestOf(remote, '2026-02-02')).start()
  expect(fetched).toHaveLength(6)
  await updaterFor(manifestOf(old, '2026-03-03'), true).start()
  expect(said).toEqual(['ready', 'ready', '增量更新'])
})

it.each([
  ['/app/main/a/b.js', true],
  ['/app/process.env', true],
  ['/app/main/../../../.bashrc', false],
  ['/app/main/..\\..\\a.exe', false],
  ['/app/main//etc/passwd', false],
  ['app/main/a.js', false],
  ['/app/renderer/a.js', false],
])('takes %s for a file of the shell: %s', (key, isOwn) => expect(belongsTo('main', key)).toBe(isOwn))
