import { expect, test } from 'vitest'
import { decodeFrame, encodeFrame, JumpPacket } from './frame'

const hex = (text: string) => Uint8Array.from(Buffer.from(text.replaceAll(' ', ''), 'hex'))
const toHex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')

test.each([
  ['a ping has no body', undefined, 2, '00 0002 00000000 0100 00000000'],
  ['an empty record has one', {}, 12289, '00 3001 00000002 0100 00000000 7b7d'],
  ['a list', [1], 8464, '00 2110 00000003 0100 00000000 5b315d'],
  [
    'the length counts bytes, not characters',
    { a: '中文é😀' },
    4112,
    '00 1010 00000014 0100 00000000 7b2261223a22 e4b8ad e69687 c3a9 f09f9880 227d',
  ],
])('%s', (_, content, opcode, text) => {
  const frame = encodeFrame(new JumpPacket(content, opcode))
  expect(toHex(frame)).toBe(toHex(hex(text)))
  expect(decodeFrame(frame)).toEqual({ opcode, body: content === undefined ? '' : JSON.stringify(content) })
})

test.each([
  ['version, sequence and first byte do not matter', 'ff 1002 00000002 ffff ffffffff 7b7d', '{}'],
  ['what follows the body is left out', '00 1002 00000002 0100 00000000 7b7d7b7d', '{}'],
  ['a message that was cut gives what is there', '00 1002 000000ff 0100 00000000 7b22', '{"'],
])('reads a frame: %s', (_, text, body) => {
  const bytes = hex(text)
  expect(decodeFrame(bytes)).toEqual({ opcode: 4098, body })
  expect(decodeFrame(bytes.buffer)).toEqual({ opcode: 4098, body })
})
