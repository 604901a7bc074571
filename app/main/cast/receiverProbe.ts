import { createSocket } from 'node:dgram'
import { readText } from '#constant/readBeginning'

/** What a receiver can show. One may leave its type out. */
export interface ReceiverAbilities {
  ft?: number
  maxResolution: number
}

const probePort = 8185
const usualPatience = 1000
/** Bytes. */
const longestAnswer = 10_000

/** Numbers may come as text. */
interface Answer {
  cmd?: string
  ft?: number | string
  max_resolution?: number | string
}

function abilitiesIn({ ft = '', max_resolution = 0 }: Answer): ReceiverAbilities {
  const type = Number.parseInt(String(ft), 10)
  return { ft: Number.isNaN(type) ? undefined : type, maxResolution: Number(max_resolution) || 0 }
}

/** Nothing for what is no record. */
function readAnswer(text: string): Answer | undefined {
  try {
    const answer: unknown = JSON.parse(text)
    return answer && typeof answer === 'object' ? answer : undefined
  } catch {
    return undefined
  }
}

interface Probe {
  ip: string
  port: number
  signal: AbortSignal
  answered(abilities: ReceiverAbilities): void
}

/** A connected socket hears this receiver alone. */
function askByDatagram({ ip, port, signal, answered }: Probe) {
  const socket = createSocket({ type: 'udp4', reuseAddr: true, signal })
  socket.on('error', () => {})
  // a callback of `connect` would be called for a failure, too
  socket.on('connect', () => socket.send('{"cmd":"probe"}'))
  socket.connect(port, ip)
  socket.on('message', data => {
    const answer = readAnswer(data.toString())
    if (answer?.cmd === 'probe_rsp') answered(abilitiesIn(answer))
  })
}

async function askByRequest({ ip, port, signal, answered }: Probe) {
  try {
    const query = new URLSearchParams({ devicecode: ip })
    const reply = await fetch(`http://${ip}:${port}/v2/probe?${query}`, { signal })
    const answer = reply.ok && readAnswer(await readText(reply.body, longestAnswer))
    if (answer) answered(abilitiesIn(answer))
  } catch {
    // the other way may still be answered
  }
}

/** Asks a receiver in two ways at once what it can show; the first answer counts. Nothing when it keeps silent. */
export async function probeReceiver(
  ip: string,
  port = probePort,
  patience = usualPatience,
): Promise<ReceiverAbilities | undefined> {
  const over = new AbortController()
  const silence = setTimeout(() => over.abort(), patience)
  try {
    return await new Promise(done => {
      over.signal.addEventListener('abort', () => done(undefined))
      const probe = { ip, port, signal: over.signal, answered: done }
      askByDatagram(probe)
      void askByRequest(probe)
    })
  } finally {
    clearTimeout(silence)
    over.abort()
  }
}
