/*
 * Checks how typed codes are formatted and which route the result leads to.
 */
import { expect, it } from 'vitest'
import { formatCastCode, getCastRoute } from './castCode'

it.each([
  ['6887', undefined, '6887', 'bijie'],
  ['abc def', undefined, 'ABC DEF', 'tencent'],
  ['abc def', 'bijie', '', ''],
  ['12345', undefined, '123 45', ''],
  ['6 8-8 7', 'bijie', '6887', 'bijie'],
  ['ABCDEFGHIJKLMN', undefined, 'ABC DEF GHI JKL', ''],
] as const)('reads the code %j for the route %s as %j', (typed, given, shown, route) => {
  const code = formatCastCode(typed, given)
  expect([code, getCastRoute(code)]).toEqual([shown, route])
  // Formatting its own output must change nothing, since the field is formatted again as users
  // type.
  expect(formatCastCode(code, given)).toBe(code)
})
