import { deflateSync, crc32 } from 'node:zlib'

const width = 480
const height = 300
const margin = 30
const background = [248, 250, 252]
const colours = [
  [43, 102, 246],
  [86, 143, 255],
  [139, 181, 255],
]

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'ascii'), data])
  const frame = Buffer.alloc(8)
  frame.writeUInt32BE(data.length, 0)
  frame.writeUInt32BE(crc32(body), 4)
  return Buffer.concat([frame.subarray(0, 4), body, frame.subarray(4)])
}

/** A PNG file of rows that each begin with a zero. With a palette a pixel is one byte, else three. */
function png(size: { width: number; height: number }, rows: Buffer, palette?: readonly number[][]) {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(size.width, 0)
  header.writeUInt32BE(size.height, 4)
  header.set([8, palette ? 3 : 2, 0, 0, 0], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  const data = Buffer.concat([
    signature,
    chunk('IHDR', header),
    ...(palette ? [chunk('PLTE', Buffer.from(palette.flat()))] : []),
    chunk('IDAT', deflateSync(rows, { level: 1 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
  return { ...size, data }
}

const tiles = [
  [43, 144, 136],
  [60, 158, 150],
  [201, 143, 53],
  [76, 120, 196],
  [207, 113, 71],
]
const tileSide = 100

/** A court of tiles in any size: rows of one tile are the same, so that large pictures are there at once. */
export function drawPhoto(width: number, height: number) {
  const rows = Buffer.alloc((width + 1) * height)
  for (let top = 0; top < height; top += tileSide) {
    const row = Buffer.alloc(width + 1)
    for (let x = 0; x < width; x++) {
      const number = Math.floor(x / tileSide) + top / tileSide
      row[x + 1] = number % 7 === 6 ? 2 + (Math.floor(number / 7) % 3) : number % 2
    }
    for (let y = top; y < Math.min(top + tileSide, height); y++) rows.set(row, y * (width + 1))
  }
  return png({ width, height }, rows, tiles)
}

/** A small bar chart as a PNG file: the sample company's people send each other pictures, too. */
export function drawChart(values: number[]) {
  const highest = Math.max(...values, 1)
  const column = (width - 2 * margin) / values.length
  const rows = Buffer.alloc((width * 3 + 1) * height)
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      const index = Math.floor((x - margin) / column)
      const place = (x - margin) / column - index
      const value = values[index] ?? 0
      const top = height - margin - (value / highest) * (height - 2 * margin)
      const inBar = x >= margin && place > 0.15 && place < 0.85 && y >= top && y < height - margin
      const colour = (inBar && colours[index % colours.length]) || background
      rows.set(colour, y * (width * 3 + 1) + 1 + x * 3)
    }
  }
  return png({ width, height }, rows)
}
