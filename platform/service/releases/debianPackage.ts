/*
 * Builds a Debian package in memory. Files become tar entries, the two tars are gzipped, and an ar
 * archive holds them behind the format's version, followed by a signature over the members before
 * it.
 */
import { gzipSync } from 'node:zlib'
import type { Publisher } from './openpgp'

type Files = Record<string, string | Buffer>

const octal = (value: number, width: number) => `${value.toString(8).padStart(width - 1, '0')}\0`

function tarEntry(path: string, content: Buffer) {
  const head = Buffer.alloc(512)
  const put = (text: string, at: number) => head.write(text, at)
  put(`./${path}`, 0)
  put(octal(0o644, 8), 100)
  put(octal(0, 8), 108)
  put(octal(0, 8), 116)
  put(octal(content.length, 12), 124)
  put(octal(0, 12), 136)
  // The checksum field holds eight spaces while the sum is taken, as tar demands; the 0 after them
  // marks a regular file.
  put('        0', 148)
  put('ustar\u000000', 257)
  const sum = head.reduce((total, byte) => total + byte, 0)
  put(`${sum.toString(8).padStart(6, '0')}\0 `, 148)
  // Fills the last block up to 512 bytes: a content of 5 gets 507 zeros, one of 512 gets none.
  return Buffer.concat([head, content, Buffer.alloc(-content.length & 511)])
}

const tar = (files: Files) =>
  gzipSync(
    Buffer.concat([
      ...Object.entries(files).map(([path, content]) => tarEntry(path, Buffer.from(content))),
      Buffer.alloc(1024),
    ]),
  )

const memberOf = (name: string, content: Buffer) =>
  Buffer.concat([
    Buffer.from(
      `${name.padEnd(16)}${'0'.padEnd(12)}${'0'.padEnd(6)}${'0'.padEnd(6)}${'100644'.padEnd(8)}${String(content.length).padEnd(10)}\`\n`,
    ),
    content,
    Buffer.alloc(content.length & 1, '\n'),
  ])

/** An installer for Debian's package manager, with the publisher's signature as its last member. */
export function debianPackage(control: Record<string, string>, files: Files, publisher: Publisher): Buffer {
  const description = Object.entries(control).map(([name, value]) => `${name}: ${value}\n`)
  const members: [string, Buffer][] = [
    ['debian-binary', Buffer.from('2.0\n')],
    ['control.tar.gz', tar({ control: description.join('') })],
    ['data.tar.gz', tar(files)],
  ]
  // The signature covers the bare contents in this order, without their ar headers, so reordering
  // the members would invalidate it.
  const signature = publisher.signature(Buffer.concat(members.map(([, content]) => content)))
  return Buffer.concat([
    Buffer.from('!<arch>\n'),
    ...[...members, ['_gpgorigin', signature] as const].map(([name, content]) => memberOf(name, content)),
  ])
}
