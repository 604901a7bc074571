import { base64ToBytes, textToBase64 } from '#common/base64'
import { fieldsOf, readFields, textOf } from '#common/json'
import { pcm16ToFloat } from '#web/shared/speech/sound'
import type { Speaker } from '../facade/speech'
import { logger } from '../log'
import { sampleRate } from './microphone'
import { openSpeechSocket, speechAccount } from './signedSocket'

const business = {
  aue: 'raw',
  auf: `audio/L16;rate=${sampleRate}`,
  vcn: 'xiaoyan',
  speed: 50,
  volume: 50,
  pitch: 50,
  bgs: 1,
  tte: 'UTF8',
}

/** Plays pieces of sound one after another; resolves when the last one has been heard. */
function player(context: AudioContext) {
  let until = 0
  let last = Promise.resolve()
  return {
    play(samples: Float32Array<ArrayBuffer>) {
      if (!samples.length) return
      const buffer = context.createBuffer(1, samples.length, sampleRate)
      buffer.copyToChannel(samples, 0)
      const source = context.createBufferSource()
      source.buffer = buffer
      source.connect(context.destination)
      until = Math.max(until, context.currentTime)
      source.start(until)
      until += buffer.duration
      last = new Promise(done => source.addEventListener('ended', () => done()))
    },
    ended: () => last,
  }
}

/** Reads texts aloud through the speech service. */
export function speechSynthesis(): Speaker {
  let current: AbortController | undefined

  async function read(text: string, signal: AbortSignal) {
    const socket = await openSpeechSocket('tts', signal)
    const context = new AudioContext()
    const output = player(context)
    signal.addEventListener('abort', () => void context.close())
    await new Promise<void>((done, fail) => {
      socket.addEventListener('close', () => done())
      socket.addEventListener('message', ({ data: message }) => {
        const { code, data } = readFields(String(message))
        const { audio, status } = fieldsOf(data)
        if (code !== 0) fail(new Error(`speech service: ${textOf(code)}`))
        else output.play(pcm16ToFloat(base64ToBytes(textOf(audio))))
        if (status === 2) socket.close()
      })
      socket.send(
        JSON.stringify({ common: speechAccount(), business, data: { status: 2, text: textToBase64(text) } }),
      )
    })
    await output.ended()
  }

  return {
    async speak(text) {
      current?.abort()
      const own = (current = new AbortController())
      try {
        await Promise.race([
          read(text, own.signal),
          new Promise<void>(done => own.signal.addEventListener('abort', () => done())),
        ])
      } catch (error) {
        if (!own.signal.aborted) logger.warn('语音播报失败', { error })
      } finally {
        own.abort()
      }
    },
    stop: () => current?.abort(),
  }
}
