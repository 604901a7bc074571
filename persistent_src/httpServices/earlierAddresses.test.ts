import { expect, it, vi } from 'vitest'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { storedValues } from '#common/storage'
import { FakeClock } from '#common/testing/fakeClock'
import { fakeShell } from '#common/testing/fakeShell'
import { createDomainUpdates } from './domainUpdates'
import { resolveServiceUrl } from './domains'
import { http } from './http'
import { connectService, startRecorder } from './testing/recorder'

const clock = new FakeClock()
const shell = fakeShell({ 'korvane.setContext': () => undefined })
const updates = createDomainUpdates({ clock, invoke: shell.korvane.invoke, tellWindows: async () => {} })

/** Where nobody listens any more. */
async function deadAddress() {
  const left = await startRecorder()
  await left.stop()
  return left.url
}

it('signs in at the server of the settings when the service has left its last address', async () => {
  const service = await startRecorder()
  vi.stubGlobal('processEnv', { KORVANE_STAGE: 'private', KORVANE_DOMAIN: service.url })
  const last = await deadAddress()
  storedValues.apiDomains({ domain: { domainCode: ['sorrel-ec-base'], domainUrl: last } })
  connectService(service.url, undefined)
  await updates.restoreApiDomains()
  const signIn = () =>
    http.post('/sorrel-ec-base/login').then(
      () => 'in',
      () => 'unreachable',
    )
  expect([await signIn(), await signIn(), await signIn()]).toEqual(['unreachable', 'in', 'in'])

  // the one that is there knows nothing of it: the other one has its turn again
  service.answer = () => ({ status: 404 })
  await signIn()
  expect(resolveServiceUrl('/sorrel-ec-base/login')).toBe(`${last}/sorrel-ec-base/login`)
  await signIn()
  await updates.updateHttpDomains({ domain: { domainUrl: 'https://new.example' } }, true)
  expect(resolveServiceUrl('/sorrel-ec-base/login')).toBe('https://new.example/sorrel-ec-base/login')
  await service.stop()
})

it('asks for the hosts of the client until the service names them, also when the last ones are dead', async () => {
  const service = await startRecorder(() => ({ status: 503 }))
  vi.stubGlobal('processEnv', { KORVANE_STAGE: 'private', KORVANE_DOMAIN: service.url })
  deploymentSettings.appDomainsPath = '/domains'
  storedValues.appDomains({ dovHost: await deadAddress(), vltSsoHost: '' })
  connectService(service.url, undefined)
  await updates.updateAppDomains()
  expect(appConfig.dovHost).toBe(storedValues.appDomains()?.dovHost)
  service.answer = () => ({ body: { code: 0, data: { dovHost: 'https://moved.example' } } })
  await vi.waitFor(() => {
    clock.advance(60_000)
    expect(appConfig.dovHost).toBe('https://moved.example')
  })
  await service.stop()
})
