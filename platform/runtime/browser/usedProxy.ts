import type { Channel, ProtocolEvents } from '#runtime/browser/connection'

type Answer = ProtocolEvents['Network.responseReceived'][0]['response']

export interface ProxyPlace {
  host: string
  port: number
}

/** Milliseconds. Whoever does not answer the browser in that time is asked without it. */
const patience = 5000

/** A page asks for the beginning of the site alone: what lies behind an address may be there to be fetched once. */
const ask = `(url, patience) => fetch(url, {
  method: 'HEAD', credentials: 'omit', cache: 'no-store', signal: AbortSignal.timeout(patience),
}).then(() => true, () => false)`

/** The questions that are open on each channel: the browser tells of requests as long as there is one. */
const questions = new WeakMap<Channel, number>()

function hear(channel: Channel, by: 1 | -1) {
  const open = (questions.get(channel) ?? 0) + by
  questions.set(channel, open)
  if (open === 0) channel.tellBrowser('Network.disable')
  if (open === 1 && by === 1) channel.tellBrowser('Network.enable', { maxTotalBufferSize: 0 })
}

/**
 * By which proxy the browser reaches an address, as the system or its script says; nothing where it goes there itself.
 * Nothing tells that beforehand, but an answer says from where it came.
 */
export async function usedProxy(
  channel: Channel,
  run: (code: string, ...values: unknown[]) => Promise<boolean>,
  url: string,
): Promise<ProxyPlace | undefined> {
  const address = `${new URL(url).origin}/`
  const places = new Map<string, ProxyPlace>()
  const throughProxy = new Set<string>()
  const note = (id: string, { url: answered, remoteIPAddress: host, remotePort: port }: Answer) => {
    if (answered === address && host && port) places.set(id, { host, port })
  }
  const ends = [
    channel.on('Network.responseReceivedExtraInfo', ({ requestId, resourceIPAddressSpace }) => {
      // of a host behind a proxy the browser does not know how near it is
      if (resourceIPAddressSpace === 'Unknown') throughProxy.add(requestId)
    }),
    channel.on('Network.requestWillBeSent', ({ requestId, redirectResponse }) => {
      if (redirectResponse) note(requestId, redirectResponse)
    }),
    channel.on('Network.responseReceived', ({ requestId, response }) => note(requestId, response)),
  ]
  hear(channel, 1)
  try {
    await run(ask, address, patience)
    return [...places].find(([id]) => throughProxy.has(id))?.[1]
  } finally {
    hear(channel, -1)
    for (const end of ends) end()
  }
}
