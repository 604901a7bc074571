import { toBase64 } from '#common/base64'
import { type Clock, repeat, systemClock } from '#common/clock'
import { fieldsOf, readFields } from '#common/json'
import { spokenText } from '#web/shared/speech/spokenText'
import { logger } from '../log'
import { type Listener, listen, sampleRate } from './microphone'
import { openSpeechSocket, speechAccount } from './signedSocket'

export type DictationEvent =
  | { eventType: 'recognizerProgress' | 'recognizerSuccess'; resultText: string }
  | { eventType: 'recognizerVolume'; volume: number }
  /** Without a microphone the user can help himself; one that opened too late is there the next time. */
  | { eventType: 'recognizerFailure'; cause?: 'deaf' | 'late' }

/** 40 ms of sound, at the pace at which it is spoken. */
const [frameSize, pace] = [1280, 40]
const format = { format: `audio/L16;rate=${sampleRate}`, encoding: 'raw' }

interface Surroundings {
  clock?: Clock
  microphone?: (listener: Listener, signal: AbortSignal) => Promise<void>
  connect?: (kind: 'iat', signal: AbortSignal) => Promise<WebSocket>
}

/** Turns speech into text while it is spoken. Each recording has its own microphone, connection and text. */
export function startDictation(
  tell: (event: DictationEvent) => void,
  { clock = systemClock, microphone = listen, connect = openSpeechSocket }: Surroundings = {},
) {
  const microphoneEnd = new AbortController()
  const end = new AbortController()
  const spoken = spokenText()
  let waiting = new Uint8Array()
  let isStopped = false
  let isOver = false
  let isDeaf = true

  function finish(event: DictationEvent) {
    if (isOver) return
    isOver = true
    microphoneEnd.abort()
    end.abort()
    tell(event)
  }

  const next = () => {
    const piece = waiting.slice(0, frameSize)
    waiting = waiting.slice(frameSize)
    return toBase64(piece)
  }

  function send(socket: WebSocket) {
    const say = (status: number, audio: string, more: object = {}) =>
      socket.send(JSON.stringify({ ...more, data: { status, ...format, audio } }))
    const business = {
      language: 'zh_cn',
      domain: 'iat',
      accent: 'mandarin',
      vad_eos: 1000,
      ptt: 0,
      dwa: 'wpgs',
    }
    say(0, next(), { common: speechAccount(), business })
    const cancel = repeat(clock, pace, () => {
      if (waiting.length) return say(1, next())
      if (!isStopped) return
      cancel()
      say(2, '')
    })
    end.signal.addEventListener('abort', cancel)
  }

  function hear(socket: WebSocket, message: string) {
    const { code, data } = readFields(message)
    const { status, result } = fieldsOf(data)
    if (result) {
      spoken.take(result)
      tell({ eventType: 'recognizerProgress', resultText: spoken.text })
    }
    if (code !== 0 || status === 2) socket.close()
  }

  async function begin() {
    const listener: Listener = {
      sound: bytes => void (waiting = Uint8Array.from([...waiting, ...bytes])),
      volume: volume => tell({ eventType: 'recognizerVolume', volume }),
    }
    await microphone(listener, microphoneEnd.signal)
    isDeaf = false
    if (isStopped) return finish({ eventType: 'recognizerFailure', cause: 'late' })
    const socket = await connect('iat', end.signal)
    socket.addEventListener('message', ({ data }) => hear(socket, String(data)))
    socket.addEventListener('close', () =>
      finish({ eventType: 'recognizerSuccess', resultText: spoken.text }),
    )
    send(socket)
  }
  begin().catch((error: unknown) => {
    if (!isOver) logger.warn('语音识别失败', { error })
    finish({ eventType: 'recognizerFailure', ...(isDeaf && { cause: 'deaf' as const }) })
  })

  return {
    /** What was said until now is still turned into text. */
    stop() {
      isStopped = true
      microphoneEnd.abort()
    },
    cancel: () => finish({ eventType: 'recognizerFailure' }),
  }
}
