import { inflateRawSync } from 'node:zlib'

/** An archive may claim to hold any amount. */
const maxOutputLength = 50_000_000

/** What stands in an archive, by its path. Of all but XML only the path is read. */
export function unzip(data: Buffer): Map<string, string> {
  const end = data.lastIndexOf('PK\x05\x06')
  if (end < 0) throw new Error('no archive')
  const parts = new Map<string, string>()
  let at = data.readUInt32LE(end + 16)
  for (let left = data.readUInt16LE(end + 10); left > 0; left--) {
    const [method, length, place] = [
      data.readUInt16LE(at + 10),
      data.readUInt32LE(at + 20),
      data.readUInt32LE(at + 42),
    ]
    const [name, extra, comment] = [28, 30, 32].map(field => data.readUInt16LE(at + field)) as [
      number,
      number,
      number,
    ]
    const path = data.toString('utf8', at + 46, at + 46 + name)
    const start = place + 30 + data.readUInt16LE(place + 26) + data.readUInt16LE(place + 28)
    const packed = data.subarray(start, start + length)
    const read = () => (method ? inflateRawSync(packed, { maxOutputLength }) : packed).toString('utf8')
    parts.set(path, /\.(xml|rels)$/.test(path) ? read() : '')
    at += 46 + name + extra + comment
  }
  return parts
}

/** The parts with a number in their names, such as slides, in its order. */
export const numbered = (parts: Map<string, string>, name: RegExp): string[] =>
  [...parts]
    .flatMap(([path, xml]) => {
      const number = name.exec(path)?.[1]
      return number ? [{ number: Number(number), xml }] : []
    })
    .toSorted((one, other) => one.number - other.number)
    .map(({ xml }) => xml)
