import { afterAll, beforeAll, expect, it } from 'vitest'
import { lang } from './lang'
import { connectService, startRecorder } from './testing/recorder'

let service: Awaited<ReturnType<typeof startRecorder>>
beforeAll(async () => {
  service = await startRecorder()
  connectService(service.url)
})
afterAll(() => service.stop())

it.each([
  ['its texts', 'langJsonpCallback({"UID:1":"Messages"});', { 'UID:1': 'Messages' }],
  [
    'its texts behind a number',
    'langJsonpCallback({"code":0,"data":{"UID:1":"Messages"}})',
    { 'UID:1': 'Messages' },
  ],
  ['nothing of a script that does more', 'alert(1);langJsonpCallback({})', undefined],
  ['nothing of a broken one', 'langJsonpCallback({"UID:1":)', undefined],
  ['nothing of an error page', '<html></html>', undefined],
])('reads %s from a language pack', async (_, script, data) => {
  service.answer = ({ path }) =>
    path === '/pack.js' ? { body: script } : { body: { code: 0, data: { url: `${service.url}/pack.js` } } }
  expect((await lang.getLangData({ lang: 'en_US' })).data).toEqual(data)
})
