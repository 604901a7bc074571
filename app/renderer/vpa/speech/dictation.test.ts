import { expect, it, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { type DictationEvent, startDictation } from './dictation'
import { type Listener, toPcm16 } from './microphone'

/** A microphone and a speech service that do as the test says. */
async function record() {
  const clock = new FakeClock()
  const sent: { data: { status: number; audio: string } }[] = []
  const socket = Object.assign(new EventTarget(), {
    send: (frame: string) => void sent.push(JSON.parse(frame) as (typeof sent)[number]),
    close: () => void socket.dispatchEvent(new Event('close')),
  })
  const told: DictationEvent[] = []
  let listener!: Listener
  let microphoneEnd!: AbortSignal
  const dictation = startDictation(event => void told.push(event), {
    clock,
    microphone: async (given, signal) => void ([listener, microphoneEnd] = [given, signal]),
    connect: async () => socket as unknown as WebSocket,
  })
  await vi.waitFor(() => expect(sent).toHaveLength(1))
  const answer = (status: number, pgs: string, ...words: string[]) => {
    const result = { pgs, ws: words.map(w => ({ cw: [{ w }] })) }
    socket.dispatchEvent(
      new MessageEvent('message', { data: JSON.stringify({ code: 0, data: { status, result } }) }),
    )
  }
  return { clock, sent, told, dictation, listener, microphoneEnd, answer }
}

it('sends sound at the pace at which it is spoken, and the rest after the end', async () => {
  const { clock, sent, told, dictation, listener, microphoneEnd, answer } = await record()
  listener.sound(toPcm16(new Float32Array(1000)))
  clock.advance(40)
  expect(atob(sent[1]!.data.audio)).toHaveLength(1280)
  dictation.stop()
  expect(microphoneEnd.aborted).toBe(true)
  clock.advance(80)
  expect(sent.map(({ data }) => data.status)).toEqual([0, 1, 1, 2])

  answer(1, 'apd', '同讯录')
  answer(1, 'rpl', '通讯录')
  answer(2, 'apd', '改完了')
  expect(told.at(-1)).toEqual({ eventType: 'recognizerSuccess', resultText: '通讯录改完了' })
})

it('tells once that it has failed, and closes the microphone', async () => {
  const told = vi.fn()
  let end: AbortSignal | undefined
  startDictation(told, {
    microphone: async (_listener, signal) => void (end = signal),
    connect: () => Promise.reject(new Error('no address')),
  })
  await vi.waitFor(() => expect(told.mock.calls).toEqual([[{ eventType: 'recognizerFailure' }]]))
  expect(end?.aborted).toBe(true)

  startDictation(told, { microphone: () => Promise.reject(new Error('refused')) })
  await vi.waitFor(() =>
    expect(told.mock.lastCall).toEqual([{ eventType: 'recognizerFailure', cause: 'deaf' }]),
  )
})

it('turns samples into 16 bits, without running over', () => {
  const view = new DataView(toPcm16(new Float32Array([0, 0.5, 2, -2])).buffer)
  expect([0, 2, 4, 6].map(at => view.getInt16(at, true))).toEqual([0, 16_383, 32_767, -32_768])
})

it('says that the microphone opened too late for what was said', async () => {
  const told = vi.fn()
  let open = () => {}
  const microphone = () => new Promise<void>(done => (open = done))
  const connect = vi.fn()
  startDictation(told, { microphone, connect }).stop()
  open()
  await vi.waitFor(() =>
    expect(told.mock.calls).toEqual([[{ eventType: 'recognizerFailure', cause: 'late' }]]),
  )
  expect(connect).not.toHaveBeenCalled()
})
