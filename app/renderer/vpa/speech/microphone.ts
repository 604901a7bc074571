/** What the speech service hears: 16 bits a sample, little-endian. */
export const sampleRate = 16_000

/** Hands each block of samples on from the thread of the sound. */
const capture = `registerProcessor('capture', class extends AudioWorkletProcessor {
  process([[samples]]) {
    if (samples) this.port.postMessage(samples.slice())
    return true
  }
})`

export function toPcm16(samples: Float32Array): Uint8Array {
  const view = new DataView(new ArrayBuffer(samples.length * 2))
  samples.forEach((sample, index) => {
    const limited = Math.max(-1, Math.min(1, sample))
    view.setInt16(index * 2, limited * (limited < 0 ? 32_768 : 32_767), true)
  })
  return new Uint8Array(view.buffer)
}

export interface Listener {
  sound(bytes: Uint8Array): void
  /** From 0 to 255, once for each picture. */
  volume(level: number): void
}

/** Opens the microphone until the signal ends it. The browser brings its sound to the rate of the context. */
export async function listen({ sound, volume }: Listener, signal: AbortSignal): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true })
  const context = new AudioContext({ sampleRate })
  const close = () => {
    stream.getTracks().forEach(track => track.stop())
    void context.close()
  }
  if (signal.aborted) return close()
  signal.addEventListener('abort', close, { once: true })

  const code = URL.createObjectURL(new Blob([capture], { type: 'text/javascript' }))
  try {
    await context.audioWorklet.addModule(code)
  } catch (error) {
    // a context that was closed meanwhile takes no code
    if (!signal.aborted) throw error
  } finally {
    URL.revokeObjectURL(code)
  }
  if (signal.aborted) return
  const source = context.createMediaStreamSource(stream)
  const worklet = new AudioWorkletNode(context, 'capture', { numberOfOutputs: 0 })
  worklet.port.onmessage = ({ data }: MessageEvent<Float32Array>) => sound(toPcm16(data))
  const meter = context.createAnalyser()
  source.connect(worklet)
  source.connect(meter)

  const levels = new Uint8Array(meter.frequencyBinCount)
  requestAnimationFrame(function measure() {
    if (signal.aborted) return
    meter.getByteFrequencyData(levels)
    volume(Math.floor(levels.reduce((sum, level) => sum + level, 0) / levels.length))
    requestAnimationFrame(measure)
  })
}
