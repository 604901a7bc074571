/*
 * Tests voice messages from the width of the bubble to the text below it: the arithmetic, the
 * assembly of partial results, the exchange with the speech service, and the mounted component.
 * The exchange runs without a network, since `listen` supplies the download, the clock and the
 * socket, and the test itself plays the service by calling the socket's handlers. Because
 * `recognizeVoice` sets those handlers after its download, tests wait for `onopen` before they
 * act. Every test gets a new stage and has its spies restored afterwards.
 */
import { enableAutoUnmount, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { deploymentSettings } from '#common/deployment'
import { FakeClock } from '#common/testing/fakeClock'
import { plainHttp } from '#http'
import { singleAudioPlayer } from '#web/shared/singleAudioPlayer'
import { messageStage } from '../testing/messageStage'
import { bubbleWidth } from './bubbleWidth'
import { recognizeVoice } from './recognizeVoice'
import { spokenText } from '#web/shared/speech/spokenText'
import { showTranscript } from './transcript'
import VoiceContent from './VoiceContent.vue'

enableAutoUnmount(afterEach)
let stage: ReturnType<typeof messageStage>
// The stage clears the page, so it is built before anything is mounted. Signing reads the host and
// the secret from the shared settings, and playback is mocked to succeed at once.
beforeEach(() => {
  stage = messageStage()
  deploymentSettings.speechRecognitionHost = 'speech.firm.com'
  deploymentSettings.speechApiSecret = 's'
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
})
afterEach(() => vi.restoreAllMocks())

// Five seconds are three steps over the shortest: 46 + 3 × 16 = 94. Eleven begin a new ten, 46 + 9
// × 16 = 190, and 61 fall back to 46. Ten letters need 140, more than the 62 of three seconds;
// forty would need 560 and are held at 396.
test.each([
  [0, '', 46],
  [2, '', 46],
  ['5', '', 94],
  [10, '', 174],
  [11, '', 190],
  [60, '', 254],
  [61, '', 46],
  [3, '十个字的一句话在这里', 140],
  [3, '字'.repeat(40), 396],
])('gives %s seconds that say "%s" a bubble of %i px', (duration, text, width) => {
  expect(bubbleWidth(duration, text)).toBe(width)
})

/**
 * Each word comes with a second candidate, "?", which must not show up in the text.
 */
const result = (pgs: string | undefined, ...words: string[]) => ({
  pgs,
  ws: words.map(w => ({ cw: [{ w }, { w: '?' }] })),
})

// In the first row the second part replaces the first instead of following it; otherwise the text
// would begin with 你你好.
test.each([
  ['as it grows', [result('apd', '你'), result('rpl', '你好'), result('apd', '，', '李四')], '你好，李四'],
  ['piece by piece', [result(undefined, '你好'), result(undefined, '，李四')], '你好，李四'],
  ['in silence', [result('apd')], ''],
])('reads what was said %s', (_, results, text) => {
  const spoken = spokenText()
  for (const part of results) spoken.take(part)
  expect(spoken.text).toBe(text)
})

/** A recording of so many bytes, and a service that listens to it. */
function listen(size: number) {
  // Neighbouring bytes differ, so lost or swapped audio shows when the parts are compared.
  const bytes = Uint8Array.from({ length: size }, (_, index) => index % 251)
  vi.spyOn(plainHttp, 'get').mockResolvedValue({ status: 200, headers: {}, data: new Blob([bytes]) })
  const clock = new FakeClock()
  // `OPEN` has to be on the object itself, because the sender compares `readyState` with the
  // socket's own constant.
  const socket = { OPEN: 1, readyState: 1, send: vi.fn(), close: vi.fn() } as unknown as WebSocket
  const text = recognizeVoice({ url: 'http://a.com/v' }, { clock, connect: () => socket })
  // Keeps an early rejection from being reported as unhandled. `text` itself still rejects for the
  // test that awaits it.
  text.catch(() => {})
  const answer = (message: object) =>
    socket.onmessage?.({ data: JSON.stringify(message) } as MessageEvent<string>)
  return { bytes, clock, socket, text, answer }
}

it('sends a recording in two parts that can each be decoded, and reads the last answer', async () => {
  const { bytes, clock, socket, text, answer } = listen(1001)
  await vi.waitFor(() => expect(socket.onopen).toBeTruthy())
  socket.onopen?.({} as Event)
  // 500 ms before the first half and 40 before the second: at 540 both have been sent.
  clock.advance(540)
  const frames = vi
    .mocked(socket.send)
    .mock.calls.map(([frame]) => JSON.parse(frame as string) as { data: { status: number; audio: string } })
  expect(frames.map(({ data }) => data.status)).toEqual([0, 2])
  // Each part is decoded by itself before joining, which gives the same bytes only if the cut lies
  // between groups of four characters.
  expect(Buffer.concat(frames.map(({ data }) => Buffer.from(data.audio, 'base64')))).toEqual(
    Buffer.from(bytes),
  )
  // Status 1 adds its word but leaves the promise open; status 2 ends it with both words.
  answer({ code: 0, data: { status: 1, result: result('apd', '好') } })
  answer({ code: 0, data: { status: 2, result: result('apd', '的') } })
  expect(await text).toBe('好的')
  expect(socket.close).toHaveBeenCalled()
})

// One case for each way to reject: a code other than 0, an error, a close, and the full minute
// passing.
test.each<[string, (speech: ReturnType<typeof listen>) => void]>([
  ['refuses', ({ answer }) => answer({ code: 10313 })],
  ['cannot be reached', ({ socket }) => socket.onerror?.({} as Event)],
  ['leaves early', ({ socket }) => socket.onclose?.({} as CloseEvent)],
  ['says nothing', ({ clock }) => clock.advance(60_000)],
])('fails when the speech service %s', async (_, happen) => {
  const speech = listen(8)
  // The handlers and the one-minute timer are set in one go, so once `onopen` is there the clock
  // may be advanced.
  await vi.waitFor(() => expect(speech.socket.onopen).toBeTruthy())
  happen(speech)
  await expect(speech.text).rejects.toThrow()
})

it('plays one message at a time, and stops with its own row alone', async () => {
  const voice = { contentType: 64, content: { path: 'http://a.com/v', duration: 3 } }
  const [one, other] = [1, 2].map(() =>
    mount(VoiceContent, { props: { message: stage.message('theirs', voice) } }),
  )
  const playing = () => [one!, other!].map(row => row.get('.sound').attributes('aria-pressed'))
  await one!.get('.sound').trigger('click')
  await other!.get('.sound').trigger('click')
  expect(playing()).toEqual(['false', 'true'])
  // The first row is no longer the one playing, so its removal must leave the other's sound alone.
  one!.unmount()
  expect(other!.get('.sound').attributes('aria-pressed')).toBe('true')
  singleAudioPlayer.stopAudio()
  await stage.settle()
  expect(other!.get('.sound').attributes('aria-pressed')).toBe('false')
})

it('hides the words again, and says why, when they could not be had', async () => {
  let fail = (_reason: Error) => {}
  // The download stays pending until the test calls `fail`, which gives time to see the spinner.
  vi.spyOn(plainHttp, 'get').mockReturnValue(new Promise((_, reject) => void (fail = reject)))
  const message = stage.message('theirs', {
    contentType: 64,
    content: { path: 'http://a.com/v', duration: 3 },
  })
  const row = mount(VoiceContent, { props: { message } })
  // Not awaited yet: the words are marked as shown at once, while the recognition still hangs on
  // the download.
  const shown = showTranscript(message)
  await stage.settle()
  expect(row.find('.words .spinner').exists()).toBe(true)
  fail(new Error('offline'))
  await shown
  // Hiding the words changes the cached message; the page needs another round to draw it.
  await stage.settle()
  expect(row.find('.words').exists()).toBe(false)
  expect(document.body.textContent).toContain('当前网络不可用')
})
