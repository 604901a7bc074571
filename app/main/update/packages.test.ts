/*
 * Sends installers through the update.openPackage channel and checks their fate: the answered
 * state, whether the file was opened and whether it remains. The packages are built here with
 * fresh keys, then damaged, cut, extended or signed by another. The client's own key reaches the
 * code through publisher.json in the profile.
 */
import { existsSync } from 'node:fs'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { fakeShell } from '#main/testing/fakeShell'
import { Publisher } from '#service/releases/openpgp'
import { debianPackage } from '#service/releases/debianPackage'
import { packageOwnerOf, registerPackageChannels } from '#main/update/packages'
import { readPublisher } from '#main/update/publisher'
import { createUpdateLog } from '#main/update/updateLog'

const publisher = new Publisher(Publisher.create(Date.now()))
const control = { Package: 'korvane', Version: '8.6.0-1', Architecture: 'all' }
const signed = debianPackage(control, { release: 'x'.repeat(99) }, publisher)

/** One byte of the content changes, the length stays. */
function damaged() {
  const copy = Buffer.from(signed)
  // An ar member's header takes 60 bytes from its name on, so 70 lands ten bytes into the content
  // of data.tar.
  copy[copy.indexOf('data.tar') + 70]! ^= 1
  return copy
}
const stranger = new Publisher(Publisher.create(Date.now()))
const unsigned = signed.subarray(0, signed.indexOf('_gpgorigin'))

/**
 * Older than the running 8.6.0 build 1 although its last number, 9, is higher: the version counts
 * first.
 */
const older = debianPackage({ ...control, Version: '8.5.9-9' }, {}, publisher)

it.each([
  ['its own', signed, publisher.publicKey, 'opened'],
  ['one that was damaged on its way', damaged(), publisher.publicKey, 'damaged'],
  ['one of somebody else', debianPackage(control, {}, stranger), publisher.publicKey, 'foreign'],
  ['one of an older release', older, publisher.publicKey, 'outdated'],
  ['one without a signature', unsigned, publisher.publicKey, 'damaged'],
  [
    'one with something behind the signature',
    Buffer.concat([signed, unsigned.subarray(8)]),
    publisher.publicKey,
    'damaged',
  ],
  ['any, where no publisher is known', signed, undefined, 'unchecked'],
])('opens an installer only when it is %s', async (_name, content, key, state) => {
  const { shell, profile, stage, ipc, addPage } = fakeShell()
  const log = createUpdateLog(join(profile, 'log'))
  // Without the file readPublisher gives an empty key, the owner is 'unknown' and the answer
  // 'unchecked'.
  if (key) await writeFile(join(profile, 'publisher.json'), JSON.stringify({ key }))
  // what the service says of its publisher counts for nothing
  Object.assign(shell, { deployment: { publisherKey: stranger.publicKey } })
  const running = { version: '8.6.0', build: 1 }
  registerPackageChannels(
    shell,
    log,
    packageOwnerOf(shell, () => readPublisher(profile, log), running, log),
  )
  const path = join(profile, 'zeq.deb')
  await writeFile(path, content)
  expect(await ipc.invoke(addPage(), 'update.openPackage', { path })).toEqual({ state })
  // A refused installer is deleted; one that could not be checked stays, unopened.
  const stays = ['opened', 'unchecked'].includes(state)
  expect([stage.opened, existsSync(path)]).toEqual([state === 'opened' ? [path] : [], stays])
  expect(await readFile(join(profile, 'log/update.log'), 'utf8')).toContain('安装包')
})
