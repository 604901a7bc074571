import { generateKeyPairSync } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { deploymentSettings } from '#common/deployment'
import { fieldCipher, publicKeyLine } from '#service/account/keys'
import { contacts } from './contacts'
import { type Recorded, connectService, startRecorder } from './testing/recorder'

const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 1024 })
const seal = ({ headers }: Recorded, text: string) => fieldCipher(privateKey, headers.aeskey!).encrypt(text)

let service: Awaited<ReturnType<typeof startRecorder>>
beforeAll(async () => {
  service = await startRecorder()
  connectService(service.url)
})
afterAll(() => service.stop())

it.each([
  [
    'opens what was sealed for its request',
    (request: Recorded) => seal(request, '{"fullMobile":"138"}'),
    { fullMobile: '138' },
  ],
  ['leaves an open record', () => ({ fullMobile: '138' }), { fullMobile: '138' }],
  ['leaves a text that nobody sealed', () => 'maintenance', 'maintenance'],
])('%s', async (_, data, expected) => {
  deploymentSettings.contactsPublicKey = publicKeyLine(privateKey)
  service.answer = request => ({ body: { code: 0, data: data(request) } })
  expect(await contacts.viewFullMobile({ memberId: '7' })).toEqual(expected)
})

it('asks without a key while none is set', async () => {
  deploymentSettings.contactsPublicKey = ''
  service.answer = ({ headers }) => ({ body: { code: 0, data: { fullMobile: headers.aeskey ?? 'open' } } })
  expect(await contacts.viewFullMobile({ memberId: '7' })).toEqual({ fullMobile: 'open' })
})
