import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { storedValues } from '#common/storage'
import { FakeClock } from '#common/testing/fakeClock'
import { fakeShell } from '#common/testing/fakeShell'
import { createDomainUpdates } from './domainUpdates'
import { getDomainByTenantId } from './domains'
import { connectService, startRecorder } from './testing/recorder'

const clock = new FakeClock()
const setContext = vi.fn((_hosts: object) => undefined)
const shell = fakeShell({ 'korvane.setContext': setContext })
const told = vi.fn(async () => {})
const updates = createDomainUpdates({ clock, invoke: shell.korvane.invoke, tellWindows: told })
const toast = vi.fn()
let service: Awaited<ReturnType<typeof startRecorder>>

beforeAll(async () => void (service = await startRecorder()))
afterAll(() => service.stop())
beforeEach(() => {
  service.requests.length = 0
  connectService(service.url, undefined, { tenantInfo: { '1': 'home', '2': 'branch' } }, { toast })
})

const record = { domain: { domainCode: ['a'], domainUrl: 'https://once' } }

it('shares the routing and asks for all tenants’ data centres until the service answers', async () => {
  expect(await updates.updateHttpDomains(undefined)).toBe(false)
  service.answer = () => ({ status: 503 })
  expect(await updates.updateHttpDomains(record)).toBe(true)
  expect(told).toHaveBeenCalledWith('dataSync.apiDomains', expect.anything())
  await vi.waitFor(() => expect(service.requests).toHaveLength(1))
  expect(service.requests[0]?.body).toEqual({ memberId: '1001', tenantIdList: ['home', 'branch'] })

  service.answer = () => ({
    body: { code: 0, data: { multidata: { multidataUrl: { branch: 'https://south' } } } },
  })
  await vi.waitFor(() => {
    clock.advance(5000)
    expect(getDomainByTenantId('branch')).toBe('https://south')
  })
  expect(service.requests).toHaveLength(2)
  expect(storedValues.apiDomains()?.domain?.domainUrl).toBe('https://once')

  // the next start asks there first, so the shell has to let it
  setContext.mockClear()
  await updates.restoreApiDomains()
  expect(setContext).toHaveBeenCalledWith({
    apiDomains: expect.objectContaining({ domain: expect.objectContaining({ domainUrl: 'https://once' }) }),
  })
})

it('looks for the data centres of tenants that came with the spaces', async () => {
  service.answer = () => ({
    body: { code: 0, data: { multidata: { multidataUrl: { home: 'https://north' } } } },
  })
  connectService(service.url, undefined, { tenantInfo: {} })
  await updates.updateHttpDomains(record)
  await vi.waitFor(() => expect(getDomainByTenantId('home')).toBe('https://north'))

  connectService(service.url, undefined, { tenantInfo: { '3': 'outpost' } })
  service.answer = () => ({
    body: { code: 0, data: { multidata: { multidataUrl: { outpost: 'https://west' } } } },
  })
  await updates.findNewDataCentres()
  expect(getDomainByTenantId('outpost')).toBe('https://west')
  await updates.findNewDataCentres()
  expect(service.requests).toHaveLength(2)
})

it('drops the answer for a user who has left', async () => {
  service.answer = () => ({
    delay: 200,
    body: { code: 0, data: { multidata: { multidataUrl: { late: 'https://late' } } } },
  })
  await updates.updateHttpDomains(record)
  await vi.waitFor(() => expect(service.requests).toHaveLength(1))
  connectService(service.url, { member_id: '2001' })
  await new Promise(done => setTimeout(done, 250))
  expect(getDomainByTenantId('late')).toBeUndefined()
})

it('moves the client’s own hosts, and keeps the stored ones when the service does not answer', async () => {
  deploymentSettings.appDomainsPath = '/domains'
  service.answer = () => ({
    body: { code: 0, data: { vltSsoHost: 'https://sso', openApiHost: 'javascript:1' } },
  })
  await updates.updateAppDomains()
  expect(appConfig).toMatchObject({ vltSsoHost: 'https://sso', openApiHost: '' })

  appConfig.vltSsoHost = ''
  setContext.mockClear()
  service.answer = () => ({ status: 500 })
  await updates.updateAppDomains()
  expect(toast).toHaveBeenCalledWith('获取域名失败!')
  expect(appConfig.vltSsoHost).toBe('https://sso')
  const appDomains = expect.objectContaining({ vltSsoHost: 'https://sso' })
  expect(setContext).toHaveBeenCalledWith({ appDomains })
})
