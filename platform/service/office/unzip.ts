import { inflateRawSync } from 'node:zlib'

/** An archive may claim to hold any amount. */
const maxOutputLength = 50_000_000

/** What stands in an archive, by its path. */
export function openArchive(data: Buffer): Map<string, () => Buffer> {
  const end = data.lastIndexOf('PK\x05\x06')
  if (end < 0) throw new Error('no archive')
  const parts = new Map<string, () => Buffer>()
  let at = data.readUInt32LE(end + 16)
  for (let left = data.readUInt16LE(end + 10); left > 0; left--) {
    const method = data.readUInt16LE(at + 10)
    const [length, place] = [data.readUInt32LE(at + 20), data.readUInt32LE(at + 42)]
    const [name, extra, comment] = [
      data.readUInt16LE(at + 28),
      data.readUInt16LE(at + 30),
      data.readUInt16LE(at + 32),
    ]
    const start = place + 30 + data.readUInt16LE(place + 26) + data.readUInt16LE(place + 28)
    const packed = data.subarray(start, start + length)
    const path = data.toString('utf8', at + 46, at + 46 + name)
    parts.set(path, () => (method ? inflateRawSync(packed, { maxOutputLength }) : packed))
    at += 46 + name + extra + comment
  }
  return parts
}

/** The parts that are XML, as text. */
export const unzip = (data: Buffer): Map<string, string> =>
  new Map(
    [...openArchive(data)].flatMap(([path, read]) =>
      path.endsWith('.xml') ? [[path, read().toString('utf8')] as const] : [],
    ),
  )

/** Those with a number in their names, such as slides, in its order. */
export const numbered = (parts: Map<string, string>, name: RegExp): [path: string, xml: string][] =>
  [...parts]
    .flatMap(([path, xml]) => {
      const number = name.exec(path)?.[1]
      return number ? [{ number: Number(number), path, xml }] : []
    })
    .toSorted((one, other) => one.number - other.number)
    .map(({ path, xml }) => [path, xml])
