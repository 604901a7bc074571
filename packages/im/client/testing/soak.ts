import { setTimeout as sleep } from 'node:timers/promises'
import { randomNumbers } from '#common/testing/random'
import { until } from '#common/testing/until'
import { startService, type Service } from '#service'
import type { RecentDigests } from '../digestManager'
import type { ParsedMessage } from '../types'
import { createStoringMember } from './storingMember'

/** A message that has no answer after this time has left the client's queue. */
const GIVEN_UP = 12_000

/** A member who writes to another one, and makes up for whatever the network does, as the page would. */
function createWriter(service: Service, id: number, peer: string, speed: number) {
  /** The messages that the server has not confirmed, with the time at which they were sent last. */
  const waiting = new Map<string, number>()
  const heard: string[] = []
  /** Up to here everything is stored. */
  let version = 0
  let ts = 0
  let written = 0

  const member = createStoringMember(
    service,
    id,
    {
      onMessage: (message: ParsedMessage) => void heard.push(message.id),
      onReceipts: receipt => void (receipt.state === 1 && waiting.delete(receipt.id)),
      onOpened: () => void keepCatchingUp(),
    },
    speed,
  )
  const { chat, ask } = member
  const now = () => chat.surroundings.clock.now()

  /** Fetches what has come while there was no connection. */
  async function catchUp(): Promise<void> {
    const digests = await ask<RecentDigests>('getRecentDigest', { startDate: ts })
    const newest = digests.list.find(digest => digest.id === peer)?.sessionVersion ?? version
    if (newest > version) {
      await new Promise<unknown>((done, fail) =>
        chat.getHistoryMessage({
          id: peer,
          startVersion: version,
          endVersion: newest,
          size: newest - version,
          saveFinish: done,
          error: fail,
        }),
      )
    }
    version = Math.max(version, newest)
    ts = digests.ts ?? ts
  }

  /** Until it succeeds, or the next connection asks again. */
  async function keepCatchingUp(): Promise<void> {
    try {
      await catchUp()
    } catch {
      await sleep(1000 / speed)
      if (chat.isOnline()) await keepCatchingUp()
    }
  }

  function send(messageId: string) {
    waiting.set(messageId, now())
    chat.sendTextMessage({ id: messageId, to: peer, msg: `${messageId} 👋` })
  }

  return {
    ...member,
    id,
    peer,
    heard,
    waiting,
    write: () => send(`${id}-${++written}`),
    writeAgain() {
      for (const [messageId, time] of waiting) if (now() - time > GIVEN_UP) send(messageId)
    },
    written: () => written,
  }
}

type Writer = ReturnType<typeof createWriter>

/** What can happen to the link of a member. */
const disturbances: ((
  service: Service,
  member: Writer,
  random: (below: number) => number,
  speed: number,
) => void)[] = [
  ({ control }, { id }) => control.drop(id),
  ({ control }, { id }) => control.drop(id, { silent: true }),
  ({ control }, { id }, random, speed) => control.delay(id, random(3000) / speed),
  ({ control }, { id }) => control.delay(id, 0),
  ({ control }, _, random) => control.addRule({ path: '/sysadmin/*', status: 503, times: 1 + random(3) }),
  (_, { events, chat }, random, speed) => {
    events.dispatchEvent(new Event('offline'))
    setTimeout(() => chat.isOnline() || events.dispatchEvent(new Event('online')), random(20_000) / speed)
  },
]

/**
 * Two members write to each other over a link that is cut, silent, slow or gone at random. Resolves, once the network has
 * come to rest, with what they wrote and what each of them has stored and heard.
 */
export async function soak({
  seconds,
  speed = 10,
  seed = 1,
}: {
  seconds: number
  speed?: number
  seed?: number
}) {
  const service = await startService({ conversations: false })
  const random = randomNumbers(seed)
  const writers = [createWriter(service, 1001, '2003', speed), createWriter(service, 2003, '1001', speed)]
  await Promise.all(writers.map(({ signIn }) => signIn()))

  let disturbed = 0
  for (const end = Date.now() + seconds * 1000; Date.now() < end; await sleep(500 / speed)) {
    for (const writer of writers) {
      if (random(2)) writer.write()
      writer.writeAgain()
      if (random(15)) continue
      disturbances[random(disturbances.length)]!(service, writer, random, speed)
      disturbed++
    }
  }

  service.control.clearRules()
  for (const { id } of writers) service.control.delay(id, 0)
  await until('the last confirmations', () => {
    for (const writer of writers) writer.writeAgain()
    return writers.every(({ waiting }) => !waiting.size)
  })
  const written = writers.flatMap(({ id, written: count }) =>
    Array.from({ length: count() }, (_, index) => `${id}-${index + 1}`),
  )
  const isWhole = ({ messagesWith, peer }: Writer) => messagesWith(peer).length === written.length
  // a link that is silent now is noticed within half a minute; what is missing after that is lost
  for (const end = Date.now() + 60_000 / speed; Date.now() < end && !writers.every(isWhole);) await sleep(50)

  const sides = writers.map(({ messagesWith, peer, heard }) => ({
    stored: messagesWith(peer).map(({ id, sessionVersion }) => ({ id, sessionVersion })),
    heard,
  }))
  for (const writer of writers) writer.leave()
  await service.stop()
  return { written, sides, disturbed }
}
