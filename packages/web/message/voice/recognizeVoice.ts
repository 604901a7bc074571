/*
 * Turns a voice recording into text through a speech service on a WebSocket. The recording is
 * downloaded as base64 and cut in two, then a signed address is opened and both halves are sent
 * after short pauses. Answers are gathered in `spoken` until one is marked as the last. An error
 * code, a lost connection, an early close or a full minute without the last answer rejects
 * instead, and in each of these cases the timer and the socket are cleaned up.
 */
import { type Clock, systemClock } from '#common/clock'
import { deploymentSettings } from '#common/deployment'
import { fieldsOf, readFields } from '#common/json'
import { plainHttp } from '#http'
import { readFileAsDataUrl } from '#web/base'
import { signSpeechUrl } from '#web/shared/speech/signSpeechUrl'
import { spokenText } from '#web/shared/speech/spokenText'

interface Recording {
  /** Where the recording lies. */
  url: string
  /** The dialect. */
  rlang?: string
}

interface Surroundings {
  clock?: Clock
  connect?: (address: string) => WebSocket
}

/** The service wants a moment before it listens, and between the two halves. */
const [beforeFirst, beforeLast] = [500, 40]
const longest = 60_000

async function download(url: string): Promise<string> {
  const { data } = await plainHttp.get<Blob>(url, { responseType: 'blob', foreign: 'file' })
  const address = await readFileAsDataUrl(data)
  // A data URL has its base64 after the first comma; the service gets that part alone.
  return address.slice(address.indexOf(',') + 1)
}

function signedAddress(now: number): string {
  const { speechRecognitionHost: host, speechApiKey: apiKey, speechApiSecret: apiSecret } = deploymentSettings
  const url = host && `${host.includes('://') ? host : `wss://${host}`}/v2/iat`
  return signSpeechUrl(new Date(now), { url, apiKey, apiSecret })
}

/** Two parts that can be decoded each by itself. */
function halves(audio: string): [string, string] {
  // Four base64 characters hold three bytes, so the cut must fall on a multiple of four. For 1001
  // bytes there are 1336 characters, and the cut is at 668, after byte 501.
  const middle = Math.floor(audio.length / 8) * 4
  return [audio.slice(0, middle), audio.slice(middle)]
}

/** What somebody says in a recording. It rejects when that could not be found out. */
export async function recognizeVoice(
  { url, rlang = 'zh_cn' }: Recording,
  { clock = systemClock, connect = address => new WebSocket(address) }: Surroundings = {},
): Promise<string> {
  const [first, last] = halves(await download(url))
  // Signed after the download, so that a slow download does not age the time in the signature.
  const socket = connect(signedAddress(clock.now()))
  const spoken = spokenText()

  const send = (status: number, audio: string, more: object = {}) => {
    const data = { status, format: 'audio/L8;rate=8000', encoding: 'lame', audio }
    socket.send(JSON.stringify({ ...more, data }))
  }
  const whenOpen = (delay: number, act: () => void) =>
    clock.after(delay, () => {
      // The socket may have closed during the pause; then nothing is sent, and `onclose` has
      // rejected already.
      if (socket.readyState === socket.OPEN) act()
    })

  function speak() {
    const business = {
      language: 'zh_cn',
      domain: 'iat',
      accent: 'mandarin',
      vad_eos: 60_000,
      rlang,
      dwa: 'wpgs',
    }
    // Status 0 opens the exchange and carries the settings; status 2 closes it with audio alone.
    send(0, first, { common: { app_id: deploymentSettings.speechAppId }, business })
    whenOpen(beforeLast, () => send(2, last))
  }

  let stopWaiting = () => {}
  const answer = new Promise<string>((done, fail) => {
    socket.onopen = () => whenOpen(beforeFirst, speak)
    socket.onmessage = ({ data: text }: MessageEvent) => {
      const { code, message, data } = readFields(text)
      const { status, result } = fieldsOf(data)
      // Taken before the status is looked at, because the last answer can bring words too.
      if (result) spoken.take(result)
      if (code !== 0) fail(new Error(`speech service: ${String(code)} ${String(message)}`))
      else if (status === 2) done(spoken.text)
    }
    socket.onerror = () => fail(new Error('no connection to the speech service'))
    socket.onclose = () => fail(new Error('the speech service left before its last word'))
    // Runs from the moment of connecting, so it also covers a socket that never opens.
    stopWaiting = clock.after(longest, () => fail(new Error('the speech service does not answer')))
  })
  return answer.finally(() => {
    stopWaiting()
    socket.close()
  })
}
