import { type BinaryToTextEncoding, createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'

/** Of a file, read piece by piece. */
export async function digestOf(
  path: string,
  algorithm: 'sha256' | 'sha512',
  encoding: BinaryToTextEncoding,
): Promise<string> {
  const hash = createHash(algorithm)
  for await (const piece of createReadStream(path) as AsyncIterable<Buffer>) hash.update(piece)
  return hash.digest(encoding)
}
