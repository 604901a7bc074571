import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { call } from './call'
import { isError } from './serviceError'
import { signatureOf } from './signing'
import { connectService, startRecorder } from './testing/recorder'

let service: Awaited<ReturnType<typeof startRecorder>>
beforeAll(async () => void (service = await startRecorder()))
afterAll(() => service.stop())
beforeEach(() => {
  service.requests.length = 0
  connectService(service.url, undefined, { tenantInfo: { '77': 'home' } })
})

it('signs the query of a GET and the body of a POST', async () => {
  await call.get('/a', { id: 7, none: undefined }, { signed: true })
  await call.post('/a', { id: 7 }, { signed: true })
  for (const { method, query, body } of service.requests) {
    const { ek2, locale: _, id, ...common } = query
    expect(ek2).toBe(signatureOf({ ...common, id: 7 }))
    expect([id, body]).toEqual(method === 'GET' ? ['7', ''] : [undefined, { id: 7 }])
  }
  expect(service.requests).toHaveLength(2)
})

it('names the tenant of a request, also by its space', async () => {
  await call.get('/a', {}, { qzId: 77 })
  await call.get('/a', {}, { qzId: 'unknown' })
  await call.get('/a', {}, { tenantId: undefined })
  expect(service.requests.map(({ headers }) => headers.tenantid)).toEqual(['home', '', 'home'])
})

it('answers every failure with an error object', async () => {
  expect(await call.post('', {})).toMatchObject({ code: 'NO_PATH' })
  expect(service.requests).toEqual([])
  connectService('http://127.0.0.1:9')
  const failures = [await call.get('/a', {}, { signed: true }), await call.post('/a')]
  expect(failures.map(isError)).toEqual([true, true])
})
