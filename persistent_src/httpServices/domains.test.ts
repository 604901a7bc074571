import { beforeEach, expect, it } from 'vitest'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from './serviceError'
import {
  isTrustedPage,
  mergeApiDomains,
  resolveServiceUrl,
  resolveUrlWithDomains,
  tenantDataCenterUrl,
} from './domains'
import { connectService } from './testing/recorder'

const record = {
  domain: { domainCode: ['sorrel-ec-resource'], domainUrl: 'https://once.example.com' },
  multidata: {
    multidataCode: { 'sorrel-ec-base': 'base-v2', 'ombra-apcom-file': 'default-code' },
    multidataUrl: { home: 'https://north.example.com/', branch: 'https://south.example.com/dc' },
  },
}

beforeEach(() => {
  connectService('https://portal.example.com')
  mergeApiDomains(record)
})

it.each([
  ['/sorrel-ec-base/x', undefined, 'https://north.example.com/base-v2/x'],
  ['sorrel-ec-base/x', undefined, 'https://north.example.com/base-v2/x'],
  ['https://any.example.com/sorrel-ec-base/x', undefined, 'https://north.example.com/base-v2/x'],
  ['/sorrel-ec-base/x?a=1#b', 'branch', 'https://south.example.com/dc/base-v2/x?a=1#b'],
  ['/ombra-apcom-file/rest/a', 'home', 'https://north.example.com/rest/a'],
  ['/ombra-apcom-file/rest/a', 'unknown', 'https://portal.example.com/rest/a'],
  ['sorrel-ec-base/x', 'constructor', 'https://portal.example.com/base-v2/x'],
  // a data-centre part wins over an earlier one of the domain
  ['/sorrel-ec-resource/sorrel-ec-base', 'home', 'https://north.example.com/base-v2'],
  ['/sorrel-ec-resource/x', undefined, 'https://once.example.com/sorrel-ec-resource/x'],
  ['/other?to=/sorrel-ec-base/x', undefined, 'https://portal.example.com/other?to=/sorrel-ec-base/x'],
  ['https://else.example.com/x', undefined, 'https://else.example.com/x'],
])('%s for tenant %s goes to %s', (address, tenant, expected) => {
  expect(resolveServiceUrl(address, tenant)).toBe(expected)
})

it('refuses a data-centre address without a tenant, and names no query', () => {
  vuexBridge.connect()
  expect(() => resolveServiceUrl('/sorrel-ec-base/x?token=secret')).toThrow(
    /tenantId 参数, \/sorrel-ec-base\/x$/,
  )
})

it('resolves with a given record alone', () => {
  expect(resolveUrlWithDomains('/sorrel-ec-base/x', 'branch', undefined, record)).toBe(
    'https://south.example.com/dc/base-v2/x',
  )
  expect(resolveUrlWithDomains('/sorrel-ec-base/x', 'branch', 'https://h', record)).toBe(
    'https://h/base-v2/x',
  )
  expect(isError(resolveUrlWithDomains('/sorrel-ec-base/x', 'nowhere', undefined, record))).toBe(true)
  expect(resolveUrlWithDomains('/other/x', 'branch', undefined, record)).toBe('/other/x')
})

it('puts a page at the tenant’s data centre, else at the portal', () => {
  expect(tenantDataCenterUrl('page.html', 'branch')).toBe('https://south.example.com/dc/page.html')
  expect(tenantDataCenterUrl('/page.html', 'nowhere')).toBe(`${appConfig.dovHost}/page.html`)
})

it.each([
  ['https://portal.example.com/a', true],
  ['https://apps.example/a', true],
  ['https://work.apps.example/a', true],
  ['https://evil.test/?a=apps.example', false],
  ['https://apps.example.evil.test/', false],
  ['https://apps.example@evil.test/', false],
  ['https://myapps.example/', false],
  ['http://3f2a.localhost:9/index.html', true],
  ['http://3f2a.localhost/index.html', false],
  ['http://localhost:9000/', false],
  ['javascript:alert(1)', false],
  ['about:blank', false],
  ['', false],
])('trusts the hosted page %s: %s', (address, isTrusted) => {
  deploymentSettings.ssoDomains = ['apps.example']
  expect(isTrustedPage(address)).toBe(isTrusted)
})
