/*
 * Builds a member's database with conversations, contacts, groups and messages, closes it, and
 * hands over its folder for a client to start on. Ids derive from a conversation's number, so
 * digests, roster and groups agree with each other. The caller removes the folder when its client
 * has stopped.
 */
import { messageSource, openMessageDatabase } from './messageDatabase'

const conversations = 2000
const stored = 500_000

/** People talk in the last weeks, the first of them a moment ago. */
const timeOf = (conversation: number) => Date.now() - 60_000 - conversation * 600_000
/**
 * Every fourth one is a group: 0 gives g90000, 1 gives 20001, 4 gives g90004. That makes 500
 * groups and 1,500 people, told apart below by the leading g.
 */
const idOf = (conversation: number) =>
  conversation % 4 ? `${20_000 + conversation}` : `g${90_000 + conversation}`
const all = Array.from({ length: conversations }, (_, conversation) => conversation)

function digestOf(conversation: number) {
  const [id, dateline] = [idOf(conversation), timeOf(conversation)]
  const isGroup = id.startsWith('g')
  const lastMsg = {
    id: `last-${id}`,
    type: isGroup ? 'groupchat' : 'chat',
    from: isGroup ? { room: id, roster: '20001' } : id,
    to: '1001',
    dateline,
    sessionVersion: 50,
    data: { content: `第${conversation}个会话的最后一条消息`, contentType: 2, dateline },
  }
  // Every tenth conversation is read up to version 48 of 50, so 200 of them are two messages
  // behind.
  return {
    id,
    type: lastMsg.type,
    state: 'exists',
    lastMsg: JSON.stringify({ ...lastMsg, packetId: lastMsg.id }),
    lastContactTime: dateline,
    sessionVersion: 50,
    readedVersion: conversation % 10 ? 50 : 48,
  }
}

/** The user-data folder of member 1001, who has 2,000 conversations and 500,000 messages. */
export async function filledProfile() {
  const { database, profile, close, remove } = await openMessageDatabase()
  const { digest, roster, message } = database
  await digest.insertDigest(all.map(digestOf))
  const ids = all.map(idOf)
  const people = ids.filter(id => !id.startsWith('g'))
  await roster.insertRoster(people.map(id => ({ id, name: `成员${id}`, dateline: Date.now() })))
  // The first four people are 20001, 20002, 20003 and 20005, because number 4 is a group. All
  // groups share them.
  const members = people.slice(0, 4).map(id => ({ member_id: id, name: `成员${id}`, affiliation: 'member' }))
  await digest.insertGropinfo(
    ids.filter(id => id.startsWith('g')).map(id => ({ id, name: `群${id}`, numberOfMembers: 4, members })),
  )
  const next = messageSource()
  for (let count = 0; count < stored; count += 10_000) await message.insertMessage(next(10_000))
  await close()
  return { profile, remove }
}
