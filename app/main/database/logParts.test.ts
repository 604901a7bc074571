import { expect, test } from 'vitest'
import { loggable } from './logParts'

test.each([
  ['a column', { robotId: 'r', accessToken: 'x1' }, { robotId: 'r', accessToken: '***' }],
  ['an address', 'https://a/hook?access_token=x1&b=2', 'https://a/hook?access_token=***&b=2'],
  ['JSON text', '{"a":{"vlt_access_token":"x1","b":2}}', '{"a":{"vlt_access_token":"***","b":2}}'],
  ['JSON text in JSON text', JSON.stringify('{"token": "x1"}'), JSON.stringify('{"token": "***"}')],
])('no secret reaches the log: %s', (_where, value, logged) => {
  expect(loggable([value])).toEqual([logged])
})

test('errors keep their message, long lists their beginning', () => {
  const error = Object.assign(new Error('malformed'), { code: 'SQLITE_CORRUPT' })
  expect(loggable({ error })).toMatchObject({ error: { message: 'malformed', code: 'SQLITE_CORRUPT' } })
  expect(loggable([1, 2, 3, 4, 5])).toEqual([1, 2, 3, '… 2'])
})
