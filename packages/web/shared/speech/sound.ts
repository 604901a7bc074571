/** Sound as the speech service sends it: 16 bits a sample, little-endian. */

export function pcm16ToFloat(bytes: Uint8Array): Float32Array<ArrayBuffer> {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return Float32Array.from(
    { length: bytes.length >> 1 },
    (_, index) => view.getInt16(index * 2, true) / 32_768,
  )
}

const headerSize = 44

/** A file that any player reads. */
export function pcmToWav(sound: Uint8Array, sampleRate = 24_000, channels = 1): Uint8Array<ArrayBuffer> {
  const file = new Uint8Array(headerSize + sound.length)
  const view = new DataView(file.buffer)
  const write = (at: number, text: string) =>
    [...text].forEach((sign, index) => view.setUint8(at + index, sign.charCodeAt(0)))
  write(0, 'RIFF')
  view.setUint32(4, 36 + sound.length, true)
  write(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, channels, true)
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * 2 * channels, true)
  view.setUint16(32, 2 * channels, true)
  view.setUint16(34, 16, true)
  write(36, 'data')
  view.setUint32(40, sound.length, true)
  file.set(sound, headerSize)
  return file
}
