/*
 * Drives the package updater by page signals against a local release service and compares the
 * messages it sends back. Each test publishes a release, signals a feed address and waits until
 * the expected words have arrived. The package's signature is really checked, while installing
 * only adds to a list. Service, messages and updater are made anew for each test, so no download
 * carries over.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Agent } from 'undici'
import type { UpdateMessage, UpdateSignal } from '#constant/channels/update'
import { FeedUpdater } from '#main/update/feedUpdater'
import { createPackageUpdater } from '#main/update/packageUpdater'
import { createUpdateLog } from '#main/update/updateLog'
import { packageSignature } from '#runtime/desktop/linux/packageSignature'
import { type Service, startService } from '#service'

let service: Service
let said: UpdateMessage[]
let signal: (signal: UpdateSignal) => unknown
let updater: FeedUpdater
const installed: string[] = []

beforeEach(async () => {
  service = await startService({ conversations: false })
  said = []
  installed.length = 0
  const folder = mkdtempSync(join(tmpdir(), 'feed-'))
  const agent = new Agent()
  updater = new FeedUpdater({
    running: { version: '8.5.2', build: 11 },
    folder: join(folder, 'packages'),
    netProxy: { fetch, dispatcherFor: async () => agent },
    async check(path) {
      const { key } = service.publisher
      if ((await packageSignature(path, key))?.publisher !== key) throw new Error('foreign')
    },
    install: async path => void installed.push(path),
    // The entry differs from that of install, which records a path, so a test can tell an
    // installation at the end from one on demand.
    prepare: async () => () => void installed.push('at the end'),
  })
  signal = createPackageUpdater({
    updater,
    log: createUpdateLog(folder),
    send: message => said.push(message),
    isPackaged: true,
    tellDeveloper() {},
  })
})
afterEach(() => service.stop())

/** Names without their family, progress left out. */
const words = () => said.map(({ type }) => type.slice(10)).filter(name => name !== 'Progress')
/**
 * Compares the whole list, so a missing or misplaced word fails too. words() cuts the ten
 * characters of 'update.ele': 'update.eleChecking' counts as 'Checking'.
 */
const hears = (...expected: string[]) => vi.waitFor(() => expect(words()).toEqual(expected), 10_000)
const follow = () => signal({ type: 'changeFeedUrl', feedUrl: `${service.url}/static/releases/release` })

it('fetches the newest package once, and installs it when it is told to', async () => {
  service.control.publish({ version: '8.5.2', build: 11 })
  void follow()
  await hears('Checking', 'NotAvailable')
  service.control.publish({ version: '9.0.0' })
  void follow()
  await hears('Checking', 'NotAvailable', 'Checking', 'Available', 'Downloaded')
  said = []
  // The feed still names the same sha512 and the download stands at 100, so Downloaded is said
  // again without a second fetch.
  void follow()
  await hears('Checking', 'Available', 'Downloaded')
  void signal({ type: 'quitAndInstall' })
  await vi.waitFor(() => expect(installed).toHaveLength(1))
})

it.each<[string, UpdateSignal['type'] | undefined, unknown[]]>([
  ['by itself', undefined, ['at the end']],
  ['not again when it was told to before', 'quitAndInstall', [expect.stringContaining('zeq.deb')]],
  ['not after a download was called off', 'cancelDownload', []],
])('installs a ready package at the end of the client %s', async (_name, type, expected) => {
  service.control.publish({ version: '9.0.0' })
  void follow()
  await hears('Checking', 'Available', 'Downloaded')
  if (type) await signal({ type })
  // After quitAndInstall this must add no second entry, and cancelDownload has cleared
  // installsAtEnd; only the row without a signal installs here.
  updater.installAtEnd()
  expect(installed).toEqual(expected)
})

it('drops a download for a newer release', async () => {
  service.control.publish({ version: '9.0.0', delivery: 'slow', size: 100_000 })
  void follow()
  // Progress shows that 9.0.0 is under way, so the next release has a download to abort.
  await vi.waitFor(() => expect(said.at(-1)?.type).toBe('update.eleProgress'))
  service.control.publish({ version: '9.0.1' })
  void follow()
  // Sorted, because the Cancelled of the first download has no fixed place among the words of the
  // second check.
  await vi.waitFor(() => expect(words().toSorted()).toContain('Downloaded'), 10_000)
  expect(words().toSorted()).toEqual([
    'Available',
    'Available',
    'Cancelled',
    'Checking',
    'Checking',
    'Downloaded',
  ])
  expect(said.find(({ type }) => type === 'update.eleDownloaded')?.info).toMatchObject({ version: '9.0.1' })
})

it('fetches nothing for a check that was called off or overtaken', async () => {
  service.control.publish({ version: '9.0.0' })
  const path = '/static/releases/release/latest.json'
  service.control.addRule({ path, delay: 300, worksFirst: true, times: 2 })
  const calledOff = follow()
  // The first follow holds check number 1; this raises newestCheck to 2 while the reply is
  // delayed, so that follow returns before it downloads.
  await signal({ type: 'cancelDownload' })
  await calledOff
  const overtaken = follow()
  await vi.waitFor(() => expect(words()).toHaveLength(3))
  service.control.publish({ version: '9.0.1' })
  void follow()
  await overtaken
  await vi.waitFor(() => expect(words()).toContain('Downloaded'), 10_000)
  expect(said.flatMap(({ type, info }) => (type === 'update.eleDownloaded' ? info : []))).toMatchObject([
    { version: '9.0.1' },
  ])
  // Neither of the two stopped checks got as far as a download, so there was nothing to abort.
  expect(words()).not.toContain('Cancelled')
})

it.each(['damaged', 'broken'] as const)('says when a package is %s, and begins anew', async delivery => {
  service.control.publish({ version: '9.0.0', delivery })
  void follow()
  await hears('Checking', 'Available', 'Error')
  service.control.publish({ version: '9.0.0' })
  said = []
  void follow()
  await hears('Checking', 'Available', 'Downloaded')
  // With no service the request itself fails, and the page gets the code of the error's cause. The
  // new service at the end gives afterEach one to stop.
  await service.stop()
  void follow()
  await vi.waitFor(() => expect(said.at(-1)).toEqual({ type: 'update.eleError', des: 'ECONNREFUSED' }))
  service = await startService({ conversations: false })
})
