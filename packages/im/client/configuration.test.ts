import { expect, test } from 'vitest'
import { createConfiguration } from './configuration'
import type { SDKOptions } from './types'

const configure = (options: SDKOptions, secure = false, wsurl = 'host') =>
  createConfiguration(options, { clientMark: 'pc', wsurl }, { imDomain: 'im.test', secure })

test.each<[SDKOptions, boolean, string]>([
  [{ wsport: 5225, forceWss: true }, false, 'wss://host:5225'],
  [{ wsport: 5225 }, true, 'wss://host:5225'],
  [{ wsport: 5225 }, false, 'ws://host:5225'],
  [{ wsport: 443, forceWss: true }, false, 'wss://host/ombra-im-connector'],
  [{ wsport: '443', forceWss: true }, false, 'wss://host:443'],
])('the socket of %j, on a secure page %s: %s', (options, secure, url) => {
  expect(configure(options, secure).getWebSocketUrl()).toBe(url)
})

test('the socket of a server whose portal has a port of its own', () => {
  const urlAt = (wsport: number) =>
    configure({ wsport, forceWss: true }, false, 'own.test:8443').getWebSocketUrl()
  expect([5225, 443].map(urlAt)).toEqual(['wss://own.test:5225', 'wss://own.test:8443/ombra-im-connector'])
})

test('service addresses have one slash between base and path', () => {
  const { SERVLET } = configure({ origin: { im: 'https://im//', dovHost: 'https://portal' } })
  expect(SERVLET).toMatchObject({
    REST_USER_SERVLET: 'https://im/sysadmin/rest/user/',
    REST_TODO_V2: 'https://portal/ombra-apcom-messagecenter/todocenter/rest/v2/',
    REST_V1_ALL_NOTIFY: 'https://portal/ombra-apcom-messagecenter/work-notify-support/rest/v1/event/send',
    REST_DOV_HOST: 'https://portal/',
  })
})
