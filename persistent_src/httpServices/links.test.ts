import { expect, it } from 'vitest'
import { connectService } from './testing/recorder'
import { pickHttpUrl, resolveVudUrl } from './links'

it.each([
  ['/relative', 'https://a.example/', 'https://a.example/'],
  ['/relative', '', '/relative'],
  ['', 'https://a.example/', ''],
  ['HTTPS://b.example/', 'https://a.example/', 'HTTPS://b.example/'],
])('of "%s" and "%s" opens "%s"', (first, fallback, picked) =>
  expect(pickHttpUrl(first, fallback)).toBe(picked),
)

it('finds the page behind a provider’s link', () => {
  connectService('https://portal.example.com')
  const page = 'https://portal.example.com/?providerHost=a&b=1#/vud/app/page'
  expect(resolveVudUrl({ vudUrl: 'vud://app/page?providerHost=a&b=1', tenantId: 'home' })).toBe(page)
  expect(resolveVudUrl({ vudUrl: 'vud://app/page??providerHost=a&b=1', tenantId: 'home' })).toBe(page)
  expect(resolveVudUrl({ vudUrl: 'https://a.example/' })).toBe('https://a.example/')
})
