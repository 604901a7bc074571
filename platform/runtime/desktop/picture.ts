/*
 * Writes, scales and reads PNG pictures, with plain rows of four-byte pixels as the common form.
 * Encoding wraps unfiltered rows into checked chunks. Decoding gathers the chunks, inflates the
 * data, undoes the row filters and widens each colour type to four channels. Scaling works on the
 * plain pixels alone and needs neither.
 */
import { promisify } from 'node:util'
import { crc32, deflate, inflate } from 'node:zlib'
import type { Size } from '#runtime/types'

/** Four bytes for each pixel: red, green, blue, opacity. */
export interface Picture extends Size {
  pixels: Uint8Array
}

const compress = promisify(deflate)

function chunk(name: string, data: Uint8Array) {
  const body = Buffer.concat([Buffer.from(name, 'latin1'), data])
  // The length counts the data alone, while the checksum covers the name as well.
  const head = Buffer.alloc(4)
  const sum = Buffer.alloc(4)
  head.writeUInt32BE(data.length)
  sum.writeUInt32BE(crc32(body))
  return Buffer.concat([head, body, sum])
}

export async function encodePng({ width, height, pixels }: Picture): Promise<Buffer> {
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width)
  head.writeUInt32BE(height, 4)
  // Eight bits for each channel, colour type 6 for red, green, blue and opacity. The three bytes
  // left at zero mean the standard compression and filtering, and no interlacing.
  head.set([8, 6], 8)
  const stride = width * 4
  // Each row gets one byte more in front, which stays zero for "no filter". With a width of 2 the
  // stride is 8, so the pixels of row 1 start at byte 10.
  const rows = Buffer.alloc((stride + 1) * height)
  for (let row = 0; row < height; row++) {
    rows.set(pixels.subarray(row * stride, (row + 1) * stride), row * (stride + 1) + 1)
  }
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', head),
    chunk('IDAT', await compress(rows, { level: 3 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/** As large as fits into the size, sides in proportion. Each pixel is the mean of the four that lie there. */
export function shrink(picture: Picture, limit: Size): Picture {
  // The 1 keeps small pictures from being enlarged.
  const factor = Math.min(limit.width / picture.width, limit.height / picture.height, 1)
  // A very flat picture would round to nothing: 1000 by 1 within 100 by 100 has a height of 0.1,
  // which becomes 1.
  const width = Math.max(1, Math.round(picture.width * factor))
  const height = Math.max(1, Math.round(picture.height * factor))
  const pixels = new Uint8Array(width * height * 4)
  const stepX = picture.width / width
  const stepY = picture.height / height
  const offset = (x: number, y: number) => (Math.floor(y) * picture.width + Math.floor(x)) * 4
  for (let y = 0, to = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      // The samples lie at a quarter and three quarters of the area. From width 4 to 2 the step is
      // 2, so the first pixel reads columns 0 and 1, the second 2 and 3. Without shrinking, all
      // four fall on the same pixel.
      const left = (x + 0.25) * stepX
      const right = (x + 0.75) * stepX
      const top = (y + 0.25) * stepY
      const bottom = (y + 0.75) * stepY
      const places = [offset(left, top), offset(right, top), offset(left, bottom), offset(right, bottom)]
      for (let part = 0; part < 4; part++, to++) {
        pixels[to] = places.reduce((sum, place) => sum + picture.pixels[place + part]!, 0) / 4
      }
    }
  }
  return { width, height, pixels }
}

const decompress = promisify(inflate)
/** Bytes for each pixel by the colour type of the file. */
const channelCounts: Record<number, number | undefined> = { 0: 1, 2: 3, 3: 1, 4: 2, 6: 4 }

/** PNG files with eight bits for each channel and no interlacing, as drawing programs write them. */
export async function decodePng(file: Uint8Array): Promise<Picture> {
  // A view of the same bytes, so the offset has to be passed on.
  const data = Buffer.from(file.buffer, file.byteOffset, file.byteLength)
  if (data.length < 33 || data.readUInt32BE(0) !== 0x89504e47) throw new Error('the picture is no PNG file')
  const chunks: Record<string, Buffer[] | undefined> = {}
  for (let at = 8; at + 12 <= data.length;) {
    const length = data.readUInt32BE(at)
    const name = data.toString('latin1', at + 4, at + 8)
    ;(chunks[name] ??= []).push(data.subarray(at + 8, at + 8 + length))
    // Twelve bytes surround the data: length, name and checksum, four each.
    at += length + 12
  }
  const head = chunks.IHDR![0]!
  const width = head.readUInt32BE(0)
  const height = head.readUInt32BE(4)
  const channels = channelCounts[head[9]!]
  if (head[8] !== 8 || head[12] !== 0 || !channels) throw new Error('this kind of PNG file is not read')
  // The compressed stream may be split over several chunks, so they are joined before it is
  // inflated.
  const bytes = unfilter(
    await decompress(Buffer.concat(chunks.IDAT ?? [])),
    width * channels,
    height,
    channels,
  )
  const palette = chunks.PLTE?.[0]
  const opacities = chunks.tRNS?.[0]
  const pixels = new Uint8Array(width * height * 4)
  for (let from = 0, to = 0; to < pixels.length; from += channels, to += 4) {
    const first = bytes[from]!
    if (palette) {
      pixels.set(palette.subarray(first * 3, first * 3 + 3), to)
      // The list of opacities may be shorter than the palette; colours past its end are opaque.
      pixels[to + 3] = opacities?.[first] ?? 255
    } else if (channels < 3) {
      pixels.fill(first, to, to + 3)
      pixels[to + 3] = channels === 2 ? bytes[from + 1]! : 255
    } else {
      pixels.set(bytes.subarray(from, from + 3), to)
      pixels[to + 3] = channels === 4 ? bytes[from + 3]! : 255
    }
  }
  return { width, height, pixels }
}

/** Each row is stored as the difference to its neighbours, told by its first byte. */
function unfilter(rows: Uint8Array, stride: number, height: number, channels: number) {
  // The neighbours are read from the restored bytes, so rows go from top to bottom and bytes from
  // left to right.
  const bytes = new Uint8Array(stride * height)
  for (let row = 0; row < height; row++) {
    const from = row * (stride + 1)
    const to = row * stride
    for (let x = 0; x < stride; x++) {
      // The neighbour is the same channel of the pixel before, not the byte before. Outside the
      // picture it counts as zero.
      const left = x < channels ? 0 : bytes[to + x - channels]!
      const above = row === 0 ? 0 : bytes[to + x - stride]!
      const corner = x < channels || row === 0 ? 0 : bytes[to + x - stride - channels]!
      const guess = [0, left, above, (left + above) >> 1, nearest(left, above, corner)][rows[from]!] ?? 0
      // The array keeps the sum modulo 256, as the filters need: 250 stored and a guess of 10 give
      // 4.
      bytes[to + x] = rows[from + 1 + x]! + guess
    }
  }
  return bytes
}

/**
 * Picks the neighbour closest to left + above - corner. For 10, 20 and 12 that is 18, with
 * distances 8, 2 and 6, so above wins. Ties go to left, then above; another order would restore
 * wrong bytes.
 */
function nearest(left: number, above: number, corner: number) {
  const sum = left + above - corner
  const [toLeft, toAbove, toCorner] = [left, above, corner].map(value => Math.abs(sum - value)) as [
    number,
    number,
    number,
  ]
  if (toLeft <= toAbove && toLeft <= toCorner) return left
  return toAbove <= toCorner ? above : corner
}
