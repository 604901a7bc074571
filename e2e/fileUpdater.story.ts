/*
 * Installs a packaged client in a temporary folder and updates it with releases that the service
 * publishes. New releases are made from the installed files, with the version changed in the
 * description, the shell and the main page, so a half-finished update would show as a mixture. The
 * client is replaced by a new process during an update, which `startedAgain` reaches through the
 * profile and the former port. The second test continues from the release that the first one
 * installed.
 */
import { createHash } from 'node:crypto'
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import type { NewRelease } from '#service/releases/releases'
import { attachTo, newProfile, readPort, removeProfile, runClient } from './client'

const root = join(import.meta.dirname, '..')
const resources = mkdtempSync(join(tmpdir(), 'installed-'))
const app = join(resources, 'app')
const program = join(app, 'main/index.js')
const profile = newProfile()
/**
 * A manifest in this place is an update that the next start has to finish.
 */
const left = join(profile, 'update/update.json')

/** A packaged client, as an installer lays it down. */
function install() {
  const copy = (from: string, name: string) =>
    cpSync(join(root, from, name), join(app, name), {
      recursive: true,
      filter: path => !path.endsWith('.map') && !path.endsWith('vpa'),
    })
  for (const name of ['main', 'update', 'preload', 'renderer']) copy('dist', name)
  for (const name of ['assets', 'package.json']) copy('.', name)
  // The modules are linked instead of copied, and `installedFiles` leaves them out, so they are
  // never part of a release.
  symlinkSync(join(root, 'node_modules'), join(app, 'node_modules'))
  writeFileSync(join(app, 'publisher.json'), JSON.stringify(service.publisher))
}

const installedFiles = () =>
  Object.fromEntries(
    (readdirSync(app, { recursive: true }) as string[])
      .filter(name => !name.startsWith('node_modules') && statSync(join(app, name)).isFile())
      .map(name => [`/app/${name}`, readFileSync(join(app, name))]),
  )

/**
 * Covers names as well as contents, so an added, missing or changed file gives another digest.
 */
function installedState() {
  const digest = createHash('sha256')
  for (const [name, content] of Object.entries(installedFiles())) digest.update(name).update(content)
  return digest.digest('hex')
}

/** The installed client with another version, shell and main page. */
function nextRelease(version: string): NewRelease {
  const files = installedFiles()
  const change = (name: string, edit: (text: string) => string) =>
    (files[name] = Buffer.from(edit(String(files[name]))))
  change('/app/package.json', text => text.replace(/"version": ".*?"/, `"version": "${version}"`))
  change('/app/main/index.js', text => {
    // An installed release already has such a first line, which is dropped here before the new one
    // is added. A file without the mark splits into one piece, and the default keeps its whole
    // text.
    const [, rest = text] = text.split('// of the release\n')
    return `process.env.KORVANE_SHELL = "${version}" // of the release\n${rest}`
  })
  // Replaces the attributes of the tag too, so the mark of an earlier release doesn't remain.
  change('/app/renderer/index.html', text => text.replace(/<html[^>]*/, `<html data-release="${version}"`))
  return { version, files }
}

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
  install()
})
afterAll(async () => {
  await service.stop()
  await removeProfile(profile)
  rmSync(resources, { recursive: true, force: true })
})

async function manifest(version: string) {
  const reply = await fetch(`${service.url}/fe/pc-resource/${version}/1/${process.platform}/manifest.json`)
  return (await reply.json()) as object
}

/** What the updater says of a manifest in the end. */
const offer = (page: Page, given: object) =>
  page.evaluate(
    manifest =>
      new Promise(done => {
        // Listens before the updater is asked, so that a quick answer isn't lost. Messages about
        // progress are passed over, and the first other type settles the promise.
        korvane.updater.receiveMainMesssage((_event, { type }) => type !== 'update.incProcess' && done(type))
        korvane.updater.useIncUpdater({ manifest })
      }),
    given,
  )

/** The release that runs, by its description, its shell and its page. */
const running = (page: Page) =>
  page.evaluate(() => [
    globalThis.processEnv?.KORVANE_VERSION,
    globalThis.processEnv?.KORVANE_SHELL ?? '',
    document.documentElement.dataset.release ?? '',
  ])

/** The client that the ended one has started; `port` is where that one was driven. */
async function startedAgain(port: string) {
  const page = await (await attachTo(profile, port)).page('index.html')
  const release = await running(page)
  // The listener is in place before the client is told to quit, or the event could pass unnoticed.
  // The profile is free for the next client only after that.
  const gone = new Promise(done => page.browser().once('disconnected', done))
  await page.evaluate(() => void korvane.invoke('app-quit'))
  await gone
  return release
}

it('runs the new files after a restart, and the old ones while something is wrong with those', async () => {
  const client = runClient({ profile, program, service: service.url })
  const page = await (await client.attach()).page('index.html')
  const before = installedState()
  const next = nextRelease('9.0.0')
  // one that is old, one that comes damaged, and one that nobody has signed
  service.control.publish({ ...next, version: '1.0.0' })
  expect(await offer(page, await manifest('1.0.0'))).toBe('update.incClosed')
  service.control.publish({ ...next, delivery: 'damaged' })
  expect(await offer(page, await manifest('9.0.0'))).toBe('update.incClosed')
  service.control.publish(next)
  const signed = await manifest('9.0.0')
  // The manifest is changed after it was signed, so the signature no longer fits its content.
  expect(await offer(page, { ...signed, supportRange: '1.0.0-1' })).toBe('update.incClosed')
  // None of the three refusals may have touched an installed file.
  expect(installedState()).toBe(before)
  expect(await offer(page, signed)).toBe('update.incReady')
  // Has to be read before the upgrade, because the client that starts afterwards uses the same
  // profile and gets a port of its own.
  const port = readPort(profile)
  await page.evaluate(() => korvane.updater.startIncUpgrade())
  await client.ended
  expect(await startedAgain(port)).toEqual(['9.0.0', '9.0.0', '9.0.0'])
}, 240_000)

it('finishes at its start what was left for it', async () => {
  // Built on the files that the previous test left installed, which are those of 9.0.0.
  service.control.publish(nextRelease('9.1.0'))
  mkdirSync(dirname(left), { recursive: true })
  writeFileSync(left, JSON.stringify(await manifest('9.1.0')))
  const last = readPort(profile)
  const client = runClient({ profile, program, service: service.url })
  // The port of the previous client may still be in the profile, so only a different one counts.
  // This client ends by itself after the update, and the one it starts is then reached through
  // that port.
  const port = await until('its browser', () => [readPort(profile)].find(now => now && now !== last))
  await client.ended
  expect(await startedAgain(port)).toEqual(['9.1.0', '9.1.0', '9.1.0'])
  // The manifest must be gone, or the next start would find the same update again.
  expect(existsSync(left)).toBe(false)
}, 240_000)
