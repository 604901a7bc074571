import type { Service } from '#service'
import { messageSource, openMessageDatabase } from '../messageDatabase'
import { everybody, talkIn } from './talk'

const conversations = 2000
const stored = 500_000
export const longLength = 10_000

/** A group of the service with 10,000 messages, and their rows in a client. Now and then there was a pause. */
async function longConversation(service: Service) {
  const { id: to } = service.control.createGroup({ name: '长谈', owner: 1001, members: everybody })
  const say = await talkIn(service)
  return Array.from({ length: longLength }, (_, place) => {
    const message = { ...say(), id: `long-${place + 1}`, to }
    const { sessionVersion } = service.control.message(message)
    const before = longLength - place
    const dateline = Date.now() - before * 20_000 - Math.floor(before / 12) * 600_000
    return { ...message, oppositeId: to, sender: String(message.from), sessionVersion, dateline }
  })
}

/** The user-data folder of a member with 2,000 conversations and 500,000 messages. The service knows the long one. */
export async function busyProfile(service: Service) {
  const { database, profile, close, remove } = await openMessageDatabase()
  const long = await longConversation(service)
  const next = messageSource()
  const newest = new Map<string, number>()
  async function store(messages: typeof long | ReturnType<typeof next>) {
    await database.message.insertMessage(messages)
    for (const { oppositeId, sessionVersion } of messages) newest.set(oppositeId, sessionVersion)
  }
  await store(long)
  for (let count = 0; count < stored; count += 10_000) await store(next(10_000))
  for (let number = newest.size; number < conversations; number++) newest.set(`quiet${number}`, 1)

  const ids = [...newest.keys()]
  await database.digest.insertGropinfo(ids.map(id => ({ id, name: `群 ${id}`, numberOfMembers: 3 })))
  await database.digest.insertDigest(
    ids.map((id, place) => {
      const sessionVersion = newest.get(id)!
      const ts = Date.now() - place * 1000
      const last = { packetId: id, mucid: id, sender: '2001', type: 'groupchat', sessionVersion, ts }
      return {
        id,
        type: 'groupchat',
        state: 'exists',
        lastMsg: JSON.stringify({ ...last, contentType: 2, content: '{"content":"好的"}' }),
        lastContactTime: ts,
        sessionVersion,
        readedVersion: sessionVersion,
      }
    }),
  )
  const longId = ids[0]!
  // a client that finds thousands of messages it has never asked for begins anew with the last page
  await database.manager.saveCache({ keyword: `${longId}_1`, value: String(newest.get(longId)) })
  await close()
  return { profile, longId, remove }
}
