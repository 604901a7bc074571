import { PassThrough } from 'node:stream'
import { expect, it } from 'vitest'
import { decode, encode } from '#runtime/browser/cbor'
import { Connection, binary } from '#runtime/browser/connection'

it('writes values so that they are read again as JSON would have them', () => {
  const values = [
    0,
    23,
    -1,
    2 ** 31 - 1,
    -(2 ** 31),
    2 ** 31,
    0.5,
    true,
    false,
    null,
    '',
    'ä好😀'.repeat(999),
  ]
  const message = { values, inner: [{ empty: [], missing: undefined }], bytes: binary('好') }
  expect(decode(encode(message))).toStrictEqual({ values, inner: [{ empty: [] }], bytes: '5aW9' })
})

it('reads the short forms and the wide texts that the browser writes', () => {
  const record = ['bf', '6161', '07', '6162', '1818', '6163', '390100', '6164', '44', '7d596100', 'ff'].join(
    '',
  )
  expect(decode(Buffer.from(`d8185a00000015${record}`, 'hex'))).toEqual({ a: 7, b: 24, c: -257, d: '好a' })
})

it.each([1, 5, 64, 1000])('hears each message once when the pipe gives %i bytes at a time', size => {
  const input = new PassThrough()
  const heard: string[] = []
  const { browser } = new Connection(new PassThrough(), input)
  browser.on('Runtime.bindingCalled', ({ payload }) => heard.push(payload))
  const payloads = ['first', '好'.repeat(100), '']
  const said = Buffer.concat(
    payloads.map(payload => encode({ method: 'Runtime.bindingCalled', params: { payload } })),
  )
  for (let at = 0; at < said.length; at += size) input.emit('data', said.subarray(at, at + size))
  expect(heard).toEqual(payloads)
})
