import type { Database } from 'better-sqlite3'
import type { Chat, StoredMessage } from './chats'
import type { Messenger } from './messenger'

export const urgentTables = `
CREATE TABLE IF NOT EXISTS urgentMessage (
  id TEXT NOT NULL,
  chat INTEGER NOT NULL REFERENCES chat (id),
  member TEXT NOT NULL,
  ts INTEGER NOT NULL,
  read INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (id, member)
) WITHOUT ROWID;
CREATE INDEX IF NOT EXISTS urgentOfMember ON urgentMessage (member, ts);
`

const week = 7 * 86_400_000

interface Reader {
  member: string
  read: number
}

/** Messages that their writers urge on the readers. */
export class Urgent {
  constructor(
    private readonly database: Database,
    private readonly messenger: Messenger,
    private readonly now: () => number,
  ) {}

  /** Urges a message on its readers, or on some of them. */
  urge(chat: Chat, message: StoredMessage, members: string[]): void {
    const ts = this.now()
    const insert = this.database.prepare(
      'INSERT OR REPLACE INTO urgentMessage (id, chat, member, ts) VALUES (?, ?, ?, ?)',
    )
    for (const member of members) insert.run(message.id, chat.id, member, ts)
    const { messenger } = this
    for (const member of [message.sender, ...members]) {
      messenger.push([member], {
        category: member === message.sender ? 'dingMsg' : 'bedingMsg',
        from: message.sender,
        attributes: {
          packetId: message.id,
          chatId: messenger.addressOf(chat, member),
          dingTs: ts,
          dingUserIds: members,
          sender: messenger.addresses.user(message.sender),
          sessionVersion: message.version,
          content: message.content,
          contentType: message.contentType,
          ts: message.ts,
        },
      })
    }
  }

  /** Notes that a member has seen messages that were urged on him. */
  read(chat: Chat, member: string, ids: string[]): void {
    const update = this.database.prepare('UPDATE urgentMessage SET read = 1 WHERE id = ? AND member = ?')
    const { messenger } = this
    const read = ids.filter(id => update.run(id, member).changes > 0)
    const readUser = messenger.addresses.user(member)
    for (const id of read) {
      const writer = messenger.chats.message(chat.id, id)?.sender
      if (!writer) continue
      messenger.push([writer], {
        category: 'dingRead',
        from: member,
        attributes: { packetIds: [id], readUser },
      })
    }
    if (!read.length) return
    messenger.push([member], {
      category: 'beDingRead',
      from: member,
      attributes: { packetIds: read, readUser },
    })
  }

  readersOf(id: string) {
    const readers = this.database
      .prepare<[string], Reader>('SELECT member, read FROM urgentMessage WHERE id = ?')
      .all(id)
    const addressesOf = (read: number) =>
      readers
        .filter(reader => reader.read === read)
        .map(({ member }) => this.messenger.addresses.user(member))
    return { packetId: id, unread: addressesOf(0), read: addressesOf(1) }
  }

  /** What stands beside a member's conversations: the messages he urges, and those that urge him. */
  listOf(member: string) {
    const entries = this.database
      .prepare<
        [string, string, number],
        { id: string; chat: number; sender: string; ts: number; unread: number }
      >(
        `SELECT urgentMessage.id, urgentMessage.chat, message.sender, urgentMessage.ts, sum(read = 0) AS unread
         FROM urgentMessage JOIN message ON message.id = urgentMessage.id AND message.chat = urgentMessage.chat
         WHERE (urgentMessage.member = ? OR message.sender = ?) AND urgentMessage.ts >= ?
         GROUP BY urgentMessage.id, urgentMessage.chat`,
      )
      .all(member, member, this.now() - week)
    const of = (own: boolean) =>
      entries
        .filter(entry => (entry.sender === member) === own)
        .map(({ id, chat, ts, unread }) => {
          const found = this.messenger.chats.get(chat)
          const chatId = found ? this.messenger.addressOf(found, member) : ''
          return { packetId: id, dingTs: ts, unread, chatId }
        })
    return { dingMsg: of(true), bedingMsg: of(false) }
  }
}
