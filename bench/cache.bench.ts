/*
 * Times the chat cache in this process, with no page: messages received into a full cache, the
 * changes of the conversation list during a flood, the loading of 2,000 conversations, and a page
 * of history. The first two share one cache over a silent database, and their versions keep rising
 * from one to the next. The other two work on rows that are stored just before them. The steps run
 * from top to bottom and lean on what the earlier ones left.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import { systemClock } from '#common/clock'
import type { Idle } from '#common/idle'
import type { KWIMChat, ParsedMessage } from '#im/client'
import type { DBManager } from '#im/database'
import { KWIMCache } from '#im/cache'
import { conversation } from '#im/database/testing/messages'
import { openDatabase } from '#im/database/testing/openDatabase'
import { eventHandlers } from '#im/cache/intake/events'
import { createTestCache } from '#im/cache/testing/testCache'
import { report, time } from './report'

const conversations = 2000
const groups = 500
const membersOfGroup = 400
/**
 * 2,000 conversations of 50 make the 100,000 messages in the name of the first report.
 */
const messagesOfConversation = 50
/** In a flood the page hears of changes only every 250 ms. */
const told = 400

/**
 * Runs on the next turn of the event loop, and the function handed over always answers true. What
 * comes back cancels a run that has not begun.
 */
const idle: Idle = run => {
  const handle = setImmediate(() => run(() => true))
  return () => clearImmediate(handle)
}
const surroundings = { clock: systemClock, idle }
const start = Date.now() - 86_400_000

/**
 * The first 500 are groups: 499 gives g499, while 500 gives the single chat 10500.
 */
const idOf = (conversation: number) =>
  conversation < groups ? `g${conversation}` : `${10_000 + conversation}`

function messageOf(conversation: number, sessionVersion: number): ParsedMessage {
  const [id, writer] = [idOf(conversation), String(20_000 + (sessionVersion % membersOfGroup))]
  // Within a conversation each version is a second later than the one before, so time and version
  // rise together.
  const dateline = start + sessionVersion * 1000 + conversation
  const isGroup = conversation < groups
  return {
    id: `${id}-${sessionVersion}`,
    type: isGroup ? 'groupchat' : 'chat',
    from: isGroup ? { room: id, roster: writer } : id,
    to: '1001',
    dateline,
    sessionVersion,
    data: { content: `第${sessionVersion}条`, contentType: 2, dateline },
    deleteMsg: false,
  }
}

/** The page's database is another process: here it costs nothing. */
const silentDatabase = new Proxy({} as DBManager, {
  // Any property is again a proxy, and any method of that resolves to undefined, so calls two
  // levels deep work without a table.
  get: () => new Proxy({}, { get: () => async () => undefined }),
})

/**
 * Answers before it returns, so no wait for a service gets into the times.
 */
const getBatchVCards: KWIMChat['getBatchVCards'] = ({ id, success }) => success?.({ id, name: `成员${id}` })

const { cache, changedLists } = createTestCache({
  DBManager: silentDatabase,
  surroundings,
  chat: { getBatchVCards },
})
for (let group = 0; group < groups; group++) {
  // Neighbouring groups share all but one member: group 0 has 20000 to 20399, group 1 has 20001 to
  // 20400.
  const members = Array.from({ length: membersOfGroup }, (_, member) => ({
    id: String(20_000 + ((group + member) % 5000)),
    name: `成员${member}`,
    joinDate: member,
  }))
  cache
    .getGroupManager()
    .updateCache({ id: idOf(group), name: `群${group}`, loadedInfo: true, strong: true, members })
}
const messages = cache.getMessageManager()
// Versions are the outer loop, so the conversations take turns and each gets its own messages in
// rising order.
for (let version = 1; version <= messagesOfConversation; version++) {
  for (let conversation = 0; conversation < conversations; conversation++) {
    messages.updateCache(messageOf(conversation, version))
  }
}

let received = 0
function receive() {
  // 7 and 2,000 have no common divisor, so 2,000 calls reach each conversation once, in the order
  // 0, 7, 14. The counter goes up only in the next line, so both lines see the same value.
  const conversation = (received * 7) % conversations
  const version = messagesOfConversation + 1 + Math.floor(received++ / conversations)
  const message = messageOf(conversation, version)
  const { data, dateline, sessionVersion } = message
  eventHandlers.onMessage(message, {
    id: idOf(conversation),
    lastMsg: data,
    contentType: data.contentType,
    sessionVersion,
    dateline,
  })
}
report('a received message among 100,000', await time(receive, 999), 1)

// Changes from the timed run may still be on their way; they must arrive before the list is
// emptied, or they would be counted below.
await sleep(told)
changedLists.length = 0
for (let message = 0; message < 1000; message++) receive()
await sleep(told)
// a list that never changes is no success
const redrawn = changedLists.filter(list => list === cache.getDigestManager()).length || Number.NaN
report('changes of the conversation list for 1,000 messages', redrawn, 1, 'times')
cache.destory()

const { DBManager: stored, close } = openDatabase()
await stored.digest.insertDigest(
  Array.from({ length: conversations }, (_, number) => {
    const message = messageOf(number, 1)
    const { id, type, dateline, sessionVersion } = message
    return {
      id: idOf(number),
      type,
      state: 'exists',
      lastMsg: JSON.stringify({ ...message, packetId: id }),
      lastContactTime: dateline,
      sessionVersion,
    }
  }),
)
async function load() {
  const { cache: fresh } = createTestCache({
    DBManager: stored,
    surroundings,
    chat: { getBatchVCards, getRecentDigest: ({ success }) => success?.({ list: [], ts: start }) },
  })
  // The service's list is empty, so the conversations can come only from the table. Too few of
  // them throws, as a load that is cut short would look fast.
  const digests = fresh.getDigestManager()
  await new Promise<void>(done => void digests.initCache({ allDigestLoaded: done }))
  if (digests.length < conversations) throw new Error(`${digests.length} conversations`)
  fresh.destory()
}
report('loading 2,000 conversations', await time(load, 5), 300)

await stored.message.insertMessage(conversation(idOf(0), 1000))
KWIMCache.getDigestManager().updateCache({ id: idOf(0), type: 'groupchat', sessionVersion: 1000 })
const page = () =>
  new Promise<unknown>((success, error) => {
    // Drops what the run before has loaded, so that each run begins with an empty list.
    KWIMCache.getMessageManager().removeMessageList(idOf(0))
    const request = { id: idOf(0), type: 'groupchat', size: 20, success, error } as const
    void KWIMCache.getMessageManager().getHistoryMessage(request)
  })
report('a page of 20 messages out of the local table', await time(page), 10)
KWIMCache.destory()
close()
