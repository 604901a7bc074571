import { createHash } from 'node:crypto'
import { afterEach, expect, test } from 'vitest'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { signLegacyApiUrl } from './legacyInterface'

afterEach(() => vuexBridge.connect())

test('the older interface gets its values as they are, and a digest over them in their order', () => {
  vuexBridge.connect({ ...emptyStore, language: { id: 'zhs' } })
  const parameters = { token: 'a/b', sign: 'S', apply_id: 7, member_id: '1001', currentHost: 'h', rcode: 'r' }
  const { address, body } = signLegacyApiUrl('/qz/accept', parameters, () => 5)
  const text = `apply_id=7&currentHost=h&language=zhs&member_id=1001&rcode=r&timestamp=5&token=a/b&v=${appConfig.version}`
  const digest = createHash('md5')
    .update(`S/qz/accept${text}${deploymentSettings.legacySignSalt}`)
    .digest('hex')
  const query = `rcode=r&token=a/b&currentHost=h&timestamp=5&v=${appConfig.version}&language=zhs&sign=${digest}`
  expect(address).toBe(`/sorrel-ec-php-api-rest/pc-api/qz/accept?${query}`)
  expect(body).toEqual({ apply_id: 7, member_id: '1001', currentHost: 'h', rcode: 'r' })
})
