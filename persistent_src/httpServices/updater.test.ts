import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { productConstants } from '#common/product'
import { startService } from './testing/registryTable'
import { updater } from './updater'

let service: Awaited<ReturnType<typeof startService>>
beforeAll(async () => {
  service = await startService()
  deploymentSettings.releaseToken = 'release'
  vi.stubEnv('KORVANE_VERSION', '8.5.2')
  vi.stubEnv('KORVANE_BUILD_VERSION', '11')
})
afterAll(async () => {
  vi.unstubAllEnvs()
  await service.stop()
})
beforeEach(() =>
  Object.assign(envFlags, { macos: false, linux: false, ohos: false, privateStage: false, global: false }),
)

it.each([
  ['Windows', {}, 'pc_mirrel/8.5.2/updates', 'win32', undefined],
  ['macOS', { macos: true }, 'pc_mirrel/8.5.2/updates', 'mac', undefined],
  ['Linux', { linux: true }, 'pc_mirrel_linux/8.5.2/updates', 'win32', undefined],
  ['a tablet', { ohos: true }, 'pc_mirrel_harmony/8.5.2/updates', 'win32', undefined],
  ['a private deployment', { privateStage: true }, 'pc_mirrel/8.5.2/ep/updates', 'win32', 'release'],
])('asks for the newest release for %s', async (_, flags, path, clientType, token) => {
  Object.assign(envFlags, flags)
  await service.expectRequest(
    () => updater.checkUpdate(),
    `portal GET /sorrel-ec-resource/rest/v1/pc-client/${path}?clientType=${clientType}&build=11&accessToken=token`,
  )
  expect(service.requests[0]?.headers.releasetoken).toBe(token)
})

it('asks for the releases of a client that was made for one company', async () => {
  Object.assign(productConstants, { appId: 'own-7' })
  Object.assign(envFlags, { macos: true })
  await service.expectRequest(
    () => updater.checkUpdate(),
    'portal GET /ombra-craftel-mobile/rest/v1/drumlet/package/ent/release/pc/own-7/8.5.2/mac/updates?deviceType=mac&build=11',
  )
  Object.assign(productConstants, { appId: '' })
})

it('asks for hot fixes and for the files of a release', async () => {
  const release = { version: '8.6.0', build: 3 }
  await service.expectRequest(
    () => updater.checkHotFix({ category: 'pc_hotfix', ...release, accessToken: 't' }),
    'portal GET /sorrel-ec-resource/rest/v1/pc-client/hotfix/pc_hotfix/8.6.0/updates?build=3&accessToken=t',
  )
  service.say({ files: [] })
  expect(await updater.getRemoteManifest({ platform: 'linux', ...release })).toEqual({ files: [] })
  expect(service.requests.at(-1)?.path).toMatch(/\/8\.6\.0\/3\/linux\/manifest\.json$/)
})
