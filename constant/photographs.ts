/** A file of some KB can have any number. A page waits while the browser unpacks those of a larger picture. */
export const manyPixels = 30_000_000

/** By the beginning of the file; nothing for what is none of the kinds that cameras and screens make. */
export function pixelsOf(picture: Uint8Array): number | undefined {
  const { buffer, byteOffset, byteLength } = picture
  const data = new DataView(buffer, byteOffset, byteLength)
  const text = (from: number, length: number) => String.fromCharCode(...picture.subarray(from, from + length))
  /** Three bytes, of which the first counts least. */
  const third = (at: number) => data.getUint32(at, true) & 0xffffff
  if (byteLength < 30) return undefined
  if (text(1, 3) === 'PNG') return data.getUint32(16) * data.getUint32(20)
  if (text(0, 3) === 'GIF') return data.getUint16(6, true) * data.getUint16(8, true)
  if (text(0, 2) === 'BM') return Math.abs(data.getInt32(18, true) * data.getInt32(22, true))
  if (text(8, 7) === 'WEBPVP8') {
    const kind = text(15, 1)
    if (kind === 'X') return (third(24) + 1) * (third(27) + 1)
    if (kind === ' ') return (data.getUint16(26, true) & 0x3fff) * (data.getUint16(28, true) & 0x3fff)
    const bits = data.getUint32(21, true)
    return ((bits & 0x3fff) + 1) * (((bits >> 14) & 0x3fff) + 1)
  }
  if (text(4, 7) === 'ftypavi') {
    // The whole has a box with its size, and so has each of its parts.
    let pixels = 0
    for (const { index } of new TextDecoder('latin1').decode(picture).matchAll(/ispe.{12}/gs)) {
      pixels = Math.max(pixels, data.getUint32(index + 8) * data.getUint32(index + 12))
    }
    return pixels || undefined
  }
  if (data.getUint16(0) !== 0xffd8) return undefined
  for (let at = 2; at + 9 <= byteLength && picture[at] === 0xff; at += 2 + data.getUint16(at + 2)) {
    const mark = picture[at + 1]!
    const isFrame = mark >= 0xc0 && mark <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(mark)
    if (isFrame) return data.getUint16(at + 5) * data.getUint16(at + 7)
  }
  return undefined
}
