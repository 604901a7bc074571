/*
 * Starts a real service and follows one client through a release: nothing on offer, an update, a
 * package that can be read, and a broken download. The steps share the service's state, so their
 * order matters.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '#service'

let service: Service
beforeAll(async () => (service = await startService({ conversations: false })))
afterAll(() => service.stop())

const check = async (version: string, build: number) => {
  const path = `/sorrel-ec-resource/rest/v1/pc-client/pc_mirrel_linux/${version}/updates?build=${build}`
  return ((await (await fetch(service.url + path)).json()) as { data: { autoUpdateURL: string } }).data
}
const installer = () => fetch(`${service.url}/static/releases/release/linux/x64/zeq.deb`)

it('offers a release to older clients, in a package that the package manager reads', async () => {
  expect([await check('8.5.2', 11), (await installer()).status]).toEqual([{ update: false }, 404])
  service.control.publish({ version: '8.6.0', build: 2 })
  expect(await check('8.5.2', 11)).toMatchObject({ update: true, version: '8.6.0', build: 2, updateType: 1 })
  // A client with the same version and build is up to date.
  expect(await check('8.6.0', 2)).toEqual({ update: false })
  const file = join(mkdtempSync(join(tmpdir(), 'release-')), 'zeq.deb')
  writeFileSync(file, Buffer.from(await (await installer()).arrayBuffer()))
  // Needs dpkg-deb on the machine. It reads the control file out of the package, where version and
  // build are joined by a hyphen.
  expect(execFileSync('dpkg-deb', ['--field', file, 'Version'], { encoding: 'utf8' }).trim()).toBe('8.6.0-2')
  service.control.publish({ version: '8.6.0', build: 3, delivery: 'broken' })
  // Reading the body belongs to the check, since a download can fail after its reply has begun.
  await expect(installer().then(reply => reply.arrayBuffer())).rejects.toThrow()
})
