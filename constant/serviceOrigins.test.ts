import { expect, test } from 'vitest'
import { isSameSite } from './serviceOrigins'

test.each([
  ['portal.firm.com', 'oa.firm.com', true],
  ['portal.firm.com.cn', 'firm.com.cn', true],
  ['portal.firm.com.cn', 'portal.other.com.cn', false],
  ['10.0.3.4', '10.1.3.4', false],
])('%s and %s: one site %s', (one, other, is) => {
  expect(isSameSite(one, other)).toBe(is)
})
