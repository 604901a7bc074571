import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket as Socket } from 'ws'
import { deploymentSettings } from '#common/deployment'
import { type Service, startService } from '#service'
import type { LightAppHost } from '#common/hostedPages'
import { transTextToVoice } from '../light-app/secretary/speech'
import { pcmToWav } from './sound'
import { StreamingSpeechPlayer } from './speechPlayer'

/** Notes what is played, and ends each sound when the test says so. */
const played: { samples: number[]; at: number; end: () => void }[] = []
class Output {
  currentTime = 0
  destination = {}
  createBuffer = (_channels: number, length: number, rate: number) => ({
    duration: length / rate,
    samples: [] as number[],
    copyToChannel(samples: Float32Array) {
      this.samples = [...samples]
    },
  })
  createBufferSource() {
    let end = () => {}
    return {
      buffer: { samples: [] as number[] },
      connect() {},
      addEventListener: (_name: string, ended: () => void) => void (end = ended),
      start(at: number) {
        played.push({ samples: this.buffer.samples, at, end: () => end() })
      },
    }
  }
  close = async () => {}
}

beforeEach(() => {
  played.length = 0
  vi.stubGlobal('AudioContext', Output)
  URL.createObjectURL = () => 'blob:sound'
  URL.revokeObjectURL = vi.fn()
})
afterEach(() => vi.unstubAllGlobals())

const told = vi.fn()
const failed = vi.fn()

/** A service that says what the test wants. */
async function open() {
  const sent: string[] = []
  const listeners: Record<string, (event: object) => void> = {}
  class Scripted {
    static OPEN = 1
    readyState = 1
    addEventListener = (name: string, listener: () => void) => void (listeners[name] = listener)
    send = (frame: string) => void sent.push(frame)
    close = () => listeners.close?.({})
  }
  vi.stubGlobal('WebSocket', Scripted)
  deploymentSettings.speech = { url: 'wss://speech.example/v1', appId: 'a', apiKey: 'k', apiSecret: 's' }
  vi.useFakeTimers()
  told.mockReset()
  failed.mockReset()
  const player = new StreamingSpeechPlayer({ text: { text: '好', status: 0 }, success: told, error: failed })
  const admit = () => {
    listeners.open?.({})
    return vi.advanceTimersByTimeAsync(500)
  }
  const connected = player.connect()
  await admit()
  await connected
  const answer = (status: number, sound?: { seq?: number; bytes: number[] }, code = 0) => {
    const audio = sound && { audio: Buffer.from(sound.bytes).toString('base64'), seq: sound.seq }
    listeners.message?.({
      data: JSON.stringify({ header: { code, message: 'm', status }, payload: { audio } }),
    })
  }
  return { player, sent, answer, admit, breakOff: () => listeners.close?.({}) }
}
afterEach(() => vi.useRealTimers())

it('plays sound in its order, whatever number it begins with, and leaves out what is none', async () => {
  const { answer } = await open()
  answer(0, { seq: 5, bytes: [0, 64] })
  answer(1, { seq: 7, bytes: [0, 32] })
  answer(1, { seq: 5, bytes: [1, 1] })
  answer(1, { seq: 6, bytes: [1, 2, 3] })
  answer(2, { seq: 6, bytes: [0, 128] })
  expect(played.map(({ samples }) => samples)).toEqual([[0.5], [-1], [0.25]])
  expect(played[1]!.at).toBeCloseTo(1 / 24_000)
  const [started, done] = told.mock.calls.map(([event]) => event)
  expect([started.type, done.done, done.wavBlob.size]).toEqual(['playstart', true, 44 + 6])
  answer(1, undefined, 10_110)
  expect(failed).toHaveBeenCalledWith({ type: 'error', info: { code: 10_110, message: 'm' } })
})

it('says each piece once when the connection breaks off, and tells when nothing more can come', async () => {
  const { player, sent, admit, breakOff } = await open()
  breakOff()
  const pieces = [
    { text: '今天', status: 1 },
    { text: '有', status: 1 },
    { text: '会。', status: 2 },
  ]
  const said = pieces.map((piece, seq) => player.sendData({ ...piece, seq }))
  await admit()
  await Promise.all(said)
  const texts = sent.map(frame => Buffer.from(JSON.parse(frame).payload.text.text, 'base64').toString())
  expect(texts).toEqual(['好', '今天', '有', '会。'])
  expect(failed).not.toHaveBeenCalled()
  breakOff()
  expect(failed).toHaveBeenCalledOnce()
})

it('writes files that other players read', () => {
  const file = Buffer.from(pcmToWav(new Uint8Array([1, 0]), 16_000))
  expect([file.toString('latin1', 0, 4), file.readUInt32LE(24), file.readUInt32LE(40), file.length]).toEqual([
    'RIFF',
    16_000,
    2,
    46,
  ])
})

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

it('reads an answer aloud whose pieces came before the service was there', async () => {
  vi.stubGlobal('WebSocket', Socket)
  deploymentSettings.speech = service.settings.speech
  const pushes: string[] = []
  const host = {
    sendDataBySubscribeEvent: ({ data }: { data: { type: string } }) => void pushes.push(data.type),
  } as unknown as LightAppHost
  const say = (text: string, status: number) => transTextToVoice({ id: 'v', text, status }, host)
  const first = say('你好，', 0)
  await say('今天', 1)
  await say('有两个会。', 2)
  await first
  await vi.waitFor(() => expect(played).toHaveLength(2))
  expect(pushes).toEqual(['playstart'])
  for (const { end } of played) end()
  expect(pushes).toEqual(['playstart', 'playend'])
})
