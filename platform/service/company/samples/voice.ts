const rate = 8000

/** Three seconds of three tones, as a WAV file: what a member of the sample company says. */
export function drawVoice(seconds = 3): Buffer {
  const samples = Buffer.alloc(rate * seconds)
  for (let at = 0; at < samples.length; at++) {
    const tone = 330 + 110 * Math.floor(at / rate)
    samples[at] = 128 + Math.round(40 * Math.sin((2 * Math.PI * tone * at) / rate))
  }
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + samples.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate, 28)
  header.writeUInt16LE(1, 32)
  header.writeUInt16LE(8, 34)
  header.write('data', 36)
  header.writeUInt32LE(samples.length, 40)
  return Buffer.concat([header, samples])
}
