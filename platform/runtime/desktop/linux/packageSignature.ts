/*
 * Finds out who signed a Debian package. The heads of the archive are walked first, to note where
 * each member's content lies. The last member is the signature; the contents of the others are
 * streamed in order to the check, so that a large package is not held in memory.
 */
import { createReadStream } from 'node:fs'
import { type FileHandle, open } from 'node:fs/promises'
import { Readable } from 'node:stream'
import { signerOf } from '#runtime/desktop/openpgp'
import { runTool } from '#runtime/desktop/runTool'
import type { PackageSignature } from '#runtime/types'

const magic = '!<arch>\n'
const headLength = 60
/** What a package consists of, in this order; the signature is over all that comes before it. */
const names = [/^debian-binary$/, /^control\.tar(\.\w+)?$/, /^data\.tar(\.\w+)?$/, /^_gpgorigin$/]
const longestSignature = 100_000

interface Member {
  start: number
  size: number
}

async function readText(file: FileHandle, start: number, length: number) {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, start)
  return buffer.toString('latin1', 0, bytesRead)
}

/** Nothing when the file is no signed package: one member more, or in another place, is not what was signed. */
async function membersOf(file: FileHandle): Promise<Member[] | undefined> {
  const { size: length } = await file.stat()
  if ((await readText(file, 0, magic.length)) !== magic) return
  const members: Member[] = []
  let at = magic.length
  for (const name of names) {
    const head = await readText(file, at, headLength)
    // Number('') would be 0, so a blank field is turned into NaN and refused below.
    const size = Number(head.slice(48, 58).trim() || Number.NaN)
    const start = at + headLength
    // A head cut short by the end of the file lacks its closing mark and fails here too.
    const isWhole = head.endsWith('`\n') && Number.isInteger(size) && size >= 0 && start + size <= length
    if (!isWhole || !name.test(head.slice(0, 16).replace(/\/? *$/, ''))) return
    members.push({ start, size })
    // Heads begin at even offsets: a content of 5 bytes at 68 ends at 73, so the next head is at
    // 74.
    at = start + size + (size & 1)
  }
  // Reaching past the end is fine, since the filling byte after an odd last member may be absent.
  return at >= length ? members : undefined
}

async function* contentOf(path: string, members: Member[]) {
  for (const { start, size } of members) {
    // The end of a read stream is inclusive, hence the minus one; an empty member would end before
    // it starts.
    if (size) yield* createReadStream(path, { start, end: start + size - 1 }) as AsyncIterable<Buffer>
  }
}

/** The release that a Debian package brings. */
async function releaseOf(path: string) {
  const { stdout } = await runTool('dpkg-deb', ['--field', path, 'Version'])
  return stdout.trim()
}

/** Of a Debian package. */
export async function packageSignature(path: string, key: string): Promise<PackageSignature | undefined> {
  const file = await open(path)
  try {
    const members = await membersOf(file)
    const last = members?.pop()
    // The size is checked before a buffer of that size is made.
    if (!members || !last || last.size > longestSignature) return
    const signature = Buffer.alloc(last.size)
    await file.read(signature, 0, last.size, last.start)
    const publisher = await signerOf(Readable.from(contentOf(path, members)), signature, key)
    // The version is read only when the signer is the expected key; for another signer it stays
    // empty.
    return publisher ? { publisher, release: publisher === key ? await releaseOf(path) : '' } : undefined
  } finally {
    await file.close()
  }
}
