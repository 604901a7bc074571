import { expect, it } from 'vitest'
import { pixelsOf } from '#constant/photographs'

const bytes = (...parts: (string | number[])[]) =>
  Uint8Array.from(parts.flatMap(part => (typeof part === 'string' ? [...Buffer.from(part, 'latin1')] : part)))
const rest = Array<number>(20).fill(0)

it.each([
  ['a PNG', bytes('\x89PNG\r\n\x1a\n', [0, 0, 0, 13], 'IHDR', [0, 0, 0x1f, 0xe0, 0, 0, 0x17, 0xe8], rest)],
  ['a GIF', bytes('GIF89a', [0xe0, 0x1f, 0xe8, 0x17], rest)],
  ['a BMP from top to bottom', bytes('BM', rest.slice(4), [0xe0, 0x1f, 0, 0, 0x18, 0xe8, 0xff, 0xff], rest)],
  ['a WebP', bytes('RIFF....WEBPVP8 ', rest.slice(10), [0xe0, 0x1f, 0xe8, 0x17], rest)],
  ['a WebP without loss', bytes('RIFF....WEBPVP8L....\x2f', [0xdf, 0xdf, 0xf9, 0x05], rest)],
  ['a WebP with more', bytes('RIFF....WEBPVP8X', rest.slice(12), [0xdf, 0x1f, 0, 0xe7, 0x17, 0], rest)],
  [
    'an AVIF of several parts',
    bytes(
      [0, 0, 0, 28],
      'ftypavif....',
      ...[2, 0x17, 2].map(high => ['ispe', [0, 0, 0, 0, 0, 0, high + 8, 0xe0, 0, 0, high, 0xe8]]).flat(),
    ),
  ],
  [
    'a JPEG behind a small preview',
    bytes(
      [0xff, 0xd8, 0xff, 0xe1, 0, 12, 0xff, 0xd8, 0xff, 0xc0, 0, 8, 8, 0, 1, 0],
      [0xff, 0xc4, 0, 3, 0, 0xff, 0xc2, 0, 17, 8, 0x17, 0xe8, 0x1f, 0xe0],
      rest,
    ),
  ],
])('knows the pixels of %s', (_, picture) => {
  expect(pixelsOf(picture)).toBe(8160 * 6120)
})

it('says nothing of what is no picture, or has no end', () => {
  const none = [
    bytes(),
    bytes('<svg>', rest, rest),
    bytes([0xff, 0xd8], rest, rest),
    bytes([0xff, 0xd8, 0xff, 0xe1], rest, rest),
  ]
  expect(none.map(pixelsOf)).toEqual([undefined, undefined, undefined, undefined])
})
