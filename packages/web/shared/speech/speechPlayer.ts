import { base64ToBytes, textToBase64 } from '#common/base64'
import { deploymentSettings } from '#common/deployment'
import { type Fields, fieldsOf, fromJson, numberIn, textOf } from '#common/json'
import { signSpeechUrl } from './signSpeechUrl'
import { pcm16ToFloat, pcmToWav } from './sound'

export const FrameStatus = { START: 0, MID: 1, END: 2 } as const

export interface SpeechPiece {
  text: string
  status: number
  /** Its number within the utterance. */
  seq: number
}

export type SpeechEvent =
  | { type: 'playstart'; info: { chunkSize: number; duration: number; startTime: number } }
  | { type: 'playend' }
  | { type?: undefined; done: true; wavUrl: string; wavBlob: Blob }
export interface SpeechFailure {
  type: 'error'
  info: { code: string | number; message: string }
}

interface Options {
  text: Pick<SpeechPiece, 'text' | 'status'>
  tts?: Fields
  oral?: Fields
  success?: (event: SpeechEvent) => void
  error?: (failure: SpeechFailure) => void
}

const oralDefaults = { oral_level: 'mid', spark_assist: 1, stop_split: 0, remain: 0 }
const ttsDefaults = {
  vcn: 'x5_lingfeiyi_flow',
  speed: 50,
  volume: 50,
  pitch: 50,
  bgs: 0,
  reg: 0,
  rdn: 0,
  rhy: 0,
  audio: { encoding: 'raw', sample_rate: 24_000, channels: 1, bit_depth: 16, frame_size: 0 },
}
const textDefaults = { encoding: 'utf8', compress: 'raw', format: 'plain' }

/** The service takes no text before. */
const afterOpening = 500
/** A service that cannot be reached ends the wait. */
const longestOpening = 10_000

/** Reads one text aloud while it still comes: pieces go out as they arrive, and sound plays as it comes back. */
export class StreamingSpeechPlayer {
  readonly #options: Options
  readonly #parameter: { oral: Fields; tts: Fields }
  #piece: SpeechPiece
  /** Pieces that came while there was no connection. */
  #unsent: SpeechPiece[]
  #socket?: WebSocket
  /** The connection takes text. */
  #isReady = false
  #output?: AudioContext
  #chunks: Uint8Array[] = []
  /** Sound that came before its turn, by number. */
  readonly #early = new Map<number, Uint8Array>()
  #expected = 0
  #isLocked = false
  #sampleRate: number
  #channels: number
  #nextStart = 0
  readonly #playing = new Set<AudioBufferSourceNode>()
  #hasStarted = false
  #wavUrl = ''

  constructor(options: Options) {
    this.#options = options
    this.#parameter = { oral: { ...oralDefaults, ...options.oral }, tts: { ...ttsDefaults, ...options.tts } }
    this.#piece = { ...options.text, seq: 0 }
    this.#unsent = [this.#piece]
    const audio = fieldsOf(this.#parameter.tts.audio)
    this.#sampleRate = numberIn(audio.sample_rate) ?? 24_000
    this.#channels = numberIn(audio.channels) ?? 1
  }

  get isPlaying(): boolean {
    return this.#playing.size > 0
  }

  /** Ends when all that waits has gone out. */
  connect(): Promise<void> {
    return new Promise((done, fail) => {
      const socket = new WebSocket(signSpeechUrl())
      this.#socket = socket
      this.#isReady = false
      const timer = setTimeout(() => socket.close(), longestOpening)
      socket.addEventListener('open', () => {
        clearTimeout(timer)
        setTimeout(() => {
          this.#isReady = this.#socket === socket
          this.#send()
          done()
        }, afterOpening)
      })
      socket.addEventListener('message', ({ data }) => this.#onAnswer(fieldsOf(fromJson(textOf(data)))))
      socket.addEventListener('error', () => this.#fail('', ''))
      socket.addEventListener('close', () => {
        clearTimeout(timer)
        fail(new Error('语音合成服务连接已断开'))
        if (this.#socket !== socket) return
        // the next piece opens another one; after the last one nobody would say that no more comes
        this.#socket = undefined
        if (this.#isReady && this.#piece.status === FrameStatus.END) this.#fail('', '')
      })
    })
  }

  /** The service ends its connection with each utterance; the next piece opens another one. */
  async sendData(piece?: SpeechPiece): Promise<void> {
    if (piece) this.#piece = piece
    this.#unsent.push(this.#piece)
    if (this.#socket) this.#send()
    else await this.connect()
  }

  stop(): void {
    this.#dropSocket()
    void this.#output?.close().catch(() => {})
    this.#output = undefined
    if (this.#wavUrl) URL.revokeObjectURL(this.#wavUrl)
    this.#wavUrl = ''
    this.#chunks = []
    this.#unsent = []
    this.#early.clear()
    this.#playing.clear()
    this.#expected = 0
    this.#isLocked = false
    this.#nextStart = 0
  }

  #dropSocket() {
    this.#socket?.close()
    this.#socket = undefined
  }

  #fail(code: string | number, message: string) {
    this.#options.error?.({ type: 'error', info: { code, message } })
  }

  #send() {
    if (!this.#isReady || this.#socket?.readyState !== WebSocket.OPEN) return
    for (const { text, status, seq } of this.#unsent.splice(0)) {
      const frame = {
        header: { app_id: deploymentSettings.speech.appId, status },
        parameter: this.#parameter,
        payload: { text: { ...textDefaults, status, seq, text: textToBase64(text) } },
      }
      this.#socket.send(JSON.stringify(frame))
    }
  }

  #onAnswer({ header, payload }: Fields) {
    const { code, message, status } = fieldsOf(header)
    if (numberIn(code) !== 0) return this.#fail(numberIn(code) ?? textOf(code), textOf(message))
    if (status === FrameStatus.START) {
      this.#expected = 0
      this.#isLocked = false
    }
    const around = fieldsOf(payload)
    if (around.audio) this.#takeSound({ ...around, ...fieldsOf(around.audio) }, fieldsOf(around.audio))
    if (status === FrameStatus.END) this.#finish()
  }

  #takeSound({ encoding = 'raw', sample_rate, channels, seq }: Fields, { audio, data }: Fields) {
    const text = textOf(audio) || textOf(data)
    if (encoding !== 'raw' || !text) return
    const chunk = base64ToBytes(text)
    if (!chunk.length || chunk.length % 2) return
    if (!this.#isLocked) {
      this.#isLocked = true
      this.#sampleRate = numberIn(sample_rate) ?? this.#sampleRate
      this.#channels = numberIn(channels) ?? this.#channels
    }
    if (typeof seq !== 'number') return this.#play(chunk)
    if (!this.#early.has(seq)) this.#early.set(seq, chunk)
    // an utterance may begin at any number
    if (!this.#chunks.length && this.#early.size === 1 && !this.#expected) this.#expected = seq
    this.#flush()
  }

  #flush() {
    for (let chunk = this.#early.get(this.#expected); chunk; chunk = this.#early.get(this.#expected)) {
      this.#early.delete(this.#expected++)
      this.#play(chunk)
    }
  }

  /** Right after what plays now, so that no gap is heard. */
  #play(chunk: Uint8Array) {
    this.#chunks.push(chunk)
    this.#output ??= new AudioContext({ sampleRate: this.#sampleRate })
    const samples = pcm16ToFloat(chunk)
    const sound = this.#output.createBuffer(this.#channels, samples.length, this.#sampleRate)
    sound.copyToChannel(samples, 0)
    const source = this.#output.createBufferSource()
    source.buffer = sound
    source.connect(this.#output.destination)
    const startTime = Math.max(this.#nextStart, this.#output.currentTime)
    this.#nextStart = startTime + sound.duration
    this.#playing.add(source)
    source.addEventListener('ended', () => {
      if (this.#playing.delete(source) && !this.isPlaying) this.#options.success?.({ type: 'playend' })
    })
    source.start(startTime)
    if (this.#hasStarted) return
    this.#hasStarted = true
    const info = { chunkSize: chunk.length, duration: sound.duration, startTime }
    this.#options.success?.({ type: 'playstart', info })
  }

  #finish() {
    this.#flush()
    if (this.#chunks.length) {
      const sound = new Uint8Array(this.#chunks.reduce((size, chunk) => size + chunk.length, 0))
      let at = 0
      for (const chunk of this.#chunks) {
        sound.set(chunk, at)
        at += chunk.length
      }
      const wavBlob = new Blob([pcmToWav(sound, this.#sampleRate, this.#channels)], { type: 'audio/wav' })
      if (this.#wavUrl) URL.revokeObjectURL(this.#wavUrl)
      this.#wavUrl = URL.createObjectURL(wavBlob)
      this.#options.success?.({ done: true, wavUrl: this.#wavUrl, wavBlob })
    }
    this.#dropSocket()
    this.#early.clear()
    this.#expected = 0
  }
}

/** Answers when the first piece has gone out. */
export async function startSpeechSynthesis(options: Options): Promise<StreamingSpeechPlayer> {
  const player = new StreamingSpeechPlayer(options)
  await player.connect()
  return player
}
