import type { Database } from 'better-sqlite3'
import { OPCODE } from '#im/client/opcode'
import { isFields } from '../http/call'
import type { Chat } from './chats'
import type { Messenger } from './messenger'
import type { PacketHandlers } from './packets'

export const replyTables = `
CREATE TABLE IF NOT EXISTS mentionReply (
  id TEXT NOT NULL,
  chat INTEGER NOT NULL REFERENCES chat (id),
  member TEXT NOT NULL,
  ts INTEGER NOT NULL,
  PRIMARY KEY (id, member)
) WITHOUT ROWID;
`

/** Who has answered a mention with the quick reply. */
export class Replies {
  constructor(
    private readonly database: Database,
    private readonly messenger: Messenger,
    private readonly now: () => number,
  ) {}

  /** The answers to one message, as a member sees them. */
  of(id: string, reader: string) {
    const members = this.database
      .prepare<[string], string>('SELECT member FROM mentionReply WHERE id = ? ORDER BY ts')
      .pluck()
      .all(id)
    return {
      packetId: id,
      replyMem: members.map(member => this.messenger.addresses.user(member)),
      selfReply: members.includes(reader),
      total: members.length,
      ts: this.now(),
    }
  }

  /** All messages of a window that somebody has answered. */
  within(chat: Chat, reader: string, after: number, upTo: number) {
    return this.messenger.chats
      .window(chat.id, reader, after, upTo, { limit: 1000 })
      .filter(message => message.statRead > 0)
      .map(message => this.of(message.id, reader))
      .filter(({ total }) => total > 0)
  }

  set(group: string, id: string, member: string, on: boolean): void {
    const { messenger } = this
    const { chats, groups } = messenger
    const chat = chats.open('groupchat', group, '')
    if (!groups.memberOf(group, member) || !chats.message(chat.id, id)) return
    if (on) {
      this.database
        .prepare('INSERT OR IGNORE INTO mentionReply (id, chat, member, ts) VALUES (?, ?, ?, ?)')
        .run(id, chat.id, member, this.now())
    } else {
      this.database.prepare('DELETE FROM mentionReply WHERE id = ? AND member = ?').run(id, member)
    }
    for (const reader of groups.memberIds(group)) {
      messenger.push([reader], { category: 'atReply', from: member, group, attributes: this.of(id, reader) })
    }
  }
}

export function replyPackets(replies: Replies, { addresses }: Messenger): PacketHandlers {
  return new Map([
    [
      OPCODE.MUCONLINEDELIVERPACKET.SEND,
      ({ member }, { category, to, attributes }) => {
        if (category !== 'atReply' || !isFields(attributes)) return
        replies.set(addresses.id(String(to)), String(attributes.packetId), member, attributes.reply !== 'off')
      },
    ],
  ])
}
