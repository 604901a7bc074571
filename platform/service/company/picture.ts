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
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([8, 2, 0, 0, 0], 8)
  const signature = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
  const data = Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
  return { width, height, data }
}
