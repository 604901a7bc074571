import type { ChatType } from '#im/client/constants'
import type { Database } from 'better-sqlite3'

/** A conversation as the service sees it; `peer` and `member` as the table describes them. */
export interface Chat {
  id: number
  type: ChatType
  peer: string
  member: string
  /** Number of the newest message. */
  version: number
}

export interface StoredMessage {
  chat: number
  version: number
  id: string
  sender: string
  contentType: number
  content: string
  ts: number
  changed: number
  /** JSON text of the ids of those who may see it; null: everybody. */
  visibles: string | null
  revoker: string | null
  /** 1: mentions everybody, 2: mentions the members in `mentioned`, 0: neither. */
  statRead: number
  mentioned: string | null
}

export type NewMessage = Pick<StoredMessage, 'id' | 'sender' | 'contentType' | 'content'> & {
  ts?: number
  visibles?: string[]
  statRead?: number
  mentioned?: string[]
}

export interface Reading {
  readVersion: number
  /** The member sees what came after this version. */
  joinVersion: number
  removed: number
  changed: number
}

/** Orders the two members of a single chat, so that both sides find the same one. */
const pair = (one: string, other: string): [string, string] =>
  one.length - other.length < 0 || (one.length === other.length && one < other) ? [one, other] : [other, one]

/** Conversations, their numbered messages, and how far each member has read. */
export class Chats {
  private readonly select
  private readonly selectById
  private readonly selectReading
  private readonly selectMessage
  private readonly insertMessage
  private readonly raiseVersion
  private readonly listAgain
  private readonly raiseReading

  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {
    this.select = database.prepare<[string, string, string], Chat>(
      'SELECT id, type, peer, member, version FROM chat WHERE type = ? AND peer = ? AND member = ?',
    )
    this.selectById = database.prepare<[number], Chat>(
      'SELECT id, type, peer, member, version FROM chat WHERE id = ?',
    )
    this.selectReading = database.prepare<[string, number], Reading>(
      'SELECT readVersion, joinVersion, removed, changed FROM reader WHERE member = ? AND chat = ?',
    )
    this.selectMessage = database.prepare<[string, number], StoredMessage>(
      'SELECT * FROM message WHERE id = ? AND chat = ?',
    )
    this.insertMessage = database.prepare<[Omit<StoredMessage, 'revoker'>]>(
      `INSERT INTO message
        (chat, version, id, sender, contentType, content, ts, changed, visibles, statRead, mentioned)
       VALUES (@chat, @version, @id, @sender, @contentType, @content, @ts, @changed, @visibles, @statRead,
        @mentioned)`,
    )
    this.raiseVersion = database.prepare<[number, number, number]>(
      'UPDATE chat SET version = ?, changed = ? WHERE id = ?',
    )
    this.listAgain = database.prepare<[number]>(
      'UPDATE reader SET removed = 0 WHERE chat = ? AND removed = 1',
    )
    this.raiseReading = database.prepare<[number, number, string, number, number]>(
      `UPDATE reader SET readVersion = ?, changed = ?
       WHERE member = ? AND chat = ? AND readVersion < ?`,
    )
  }

  /** The conversation of a member with a peer: a member, a group or an account. It is made when first used. */
  open(type: ChatType, peer: string, member: string): Chat {
    const [one, other] =
      type === 'groupchat' ? [peer, ''] : type === 'chat' ? pair(peer, member) : [peer, member]
    const found = this.select.get(type, one, other)
    if (found) return found
    const { lastInsertRowid } = this.database
      .prepare('INSERT INTO chat (type, peer, member) VALUES (?, ?, ?)')
      .run(type, one, other)
    const chat = { id: Number(lastInsertRowid), type, peer: one, member: other, version: 0 }
    if (type === 'chat') [...new Set([one, other])].forEach(id => this.addReader(chat.id, id))
    if (type === 'pubaccount') this.addReader(chat.id, member)
    return chat
  }

  get(id: number): Chat | undefined {
    return this.selectById.get(id)
  }

  /** The id under which a member knows the conversation. */
  peerOf(chat: Chat, member: string): string {
    return chat.type === 'chat' && chat.peer === member ? chat.member : chat.peer
  }

  /** Whoever comes later sees nothing of what was written before. */
  addReader(chat: number, member: string, joinVersion = 0): void {
    this.database
      .prepare(
        `INSERT OR IGNORE INTO reader (member, chat, readVersion, joinVersion, changed)
         VALUES (?, ?, ?, ?, ?)`,
      )
      .run(member, chat, joinVersion, joinVersion, this.now())
  }

  removeReader(chat: number, member: string): void {
    this.database.prepare('DELETE FROM reader WHERE member = ? AND chat = ?').run(member, chat)
  }

  readersOf(chat: number): string[] {
    return this.database
      .prepare<[number], string>('SELECT member FROM reader WHERE chat = ?')
      .pluck()
      .all(chat)
  }

  readingOf(chat: number, member: string): Reading {
    return this.selectReading.get(member, chat) ?? { readVersion: 0, joinVersion: 0, removed: 0, changed: 0 }
  }

  /** Up to where the other side of a single chat has read. */
  contactReadVersion(chat: Chat, member: string): number {
    return chat.type === 'chat' ? this.readingOf(chat.id, this.peerOf(chat, member)).readVersion : 0
  }

  /** Gives the message the chat's next number. What its sender wrote he has read. */
  append(chat: Chat, message: NewMessage): StoredMessage {
    const version = (this.selectById.get(chat.id)?.version ?? 0) + 1
    const ts = message.ts ?? this.now()
    const { id, sender, contentType, content, visibles, statRead = 0, mentioned } = message
    const stored = {
      chat: chat.id,
      version,
      id,
      sender,
      contentType,
      content,
      ts,
      changed: ts,
      visibles: visibles?.length ? JSON.stringify(visibles) : null,
      statRead,
      mentioned: mentioned?.length ? JSON.stringify(mentioned) : null,
    }
    this.insertMessage.run(stored)
    this.raiseVersion.run(version, ts, chat.id)
    this.listAgain.run(chat.id)
    this.raiseReading.run(version, ts, sender, chat.id, version)
    return { ...stored, revoker: null }
  }

  message(chat: number, id: string): StoredMessage | undefined {
    return this.selectMessage.get(id, chat)
  }

  /** Messages with an id, in whatever chats they are. */
  messagesById(id: string): StoredMessage[] {
    return this.database.prepare<[string], StoredMessage>('SELECT * FROM message WHERE id = ?').all(id)
  }

  /** Whether a merged forward in one of the member's chats holds the message. */
  isForwardedTo(member: string, id: string): boolean {
    return (
      this.database
        .prepare(
          `SELECT 1 FROM message JOIN reader ON reader.chat = message.chat
           WHERE reader.member = ? AND contentType = 15 AND instr(content, ?) LIMIT 1`,
        )
        .get(member, id) !== undefined
    )
  }

  /** Notes how far a member has read. Answers where he was; nothing when he had read as far already. */
  read(chat: Chat, member: string, version: number): number | undefined {
    const { readVersion } = this.readingOf(chat.id, member)
    const known = Math.min(version, this.selectById.get(chat.id)?.version ?? 0)
    return this.raiseReading.run(known, this.now(), member, chat.id, known).changes > 0
      ? readVersion
      : undefined
  }

  /** Messages with after < version <= upTo, newest first, without those that the member deleted. */
  window(
    chat: number,
    member: string,
    after: number,
    upTo: number,
    { skip = 0, limit = 100, contentType }: { skip?: number; limit?: number; contentType?: number } = {},
  ): StoredMessage[] {
    return this.database
      .prepare<
        [number, number, number, string, number | null, number | null, string, number, number],
        StoredMessage
      >(
        `SELECT * FROM message WHERE chat = ? AND version > ? AND version <= ?
          AND version > coalesce((SELECT joinVersion FROM reader WHERE member = ? AND chat = message.chat), 0)
          AND (? IS NULL OR contentType = ?)
          AND id NOT IN (SELECT id FROM deletedMessage WHERE member = ? AND chat = message.chat)
         ORDER BY version DESC LIMIT ? OFFSET ?`,
      )
      .all(
        chat,
        after,
        upTo < 0 ? Number.MAX_SAFE_INTEGER : upTo,
        member,
        contentType ?? null,
        contentType ?? null,
        member,
        limit,
        skip,
      )
  }

  /** The newest message that the member sees. */
  last(chat: number, member: string): StoredMessage | undefined {
    return this.window(chat, member, 0, -1, { limit: 1 })[0]
  }

  since(chat: number, member: string, ts: number): StoredMessage[] {
    return this.window(chat, member, 0, -1, { limit: 1000 }).filter(message => message.ts >= ts)
  }

  revoke(message: StoredMessage, revoker: string): void {
    this.database
      .prepare(
        `UPDATE message SET contentType = 13, content = '{"content":""}', revoker = ?, changed = ?
         WHERE chat = ? AND version = ?`,
      )
      .run(revoker, this.now(), message.chat, message.version)
    this.touch(message.chat)
  }

  /** Replaces the content of a message that changes after it was sent. */
  rewrite(message: StoredMessage, content: string): void {
    this.database
      .prepare('UPDATE message SET content = ?, changed = ? WHERE chat = ? AND version = ?')
      .run(content, this.now(), message.chat, message.version)
    this.touch(message.chat)
  }

  deleteFor(chat: number, member: string, ids: string[]): void {
    const insert = this.database.prepare(
      'INSERT OR IGNORE INTO deletedMessage (member, chat, id, ts) VALUES (?, ?, ?, ?)',
    )
    for (const id of ids) insert.run(member, chat, id, this.now())
    this.changeReader(chat, member)
  }

  /** Ids of the messages that a member deleted for himself since a time. */
  deletedSince(member: string, ts: number): string[] {
    return this.database
      .prepare<[string, number], string>('SELECT id FROM deletedMessage WHERE member = ? AND ts >= ?')
      .pluck()
      .all(member, ts)
  }

  /** Takes the conversation off the member's list until its next message. */
  unlist(chat: number, member: string): void {
    this.database.prepare('UPDATE reader SET removed = 1 WHERE member = ? AND chat = ?').run(member, chat)
    this.changeReader(chat, member)
  }

  /** Drops all but the newest messages; versions go on where they were. */
  forget(chat: Chat, keep: number): void {
    this.database
      .prepare('DELETE FROM message WHERE chat = ? AND version <= ?')
      .run(chat.id, (this.get(chat.id)?.version ?? 0) - keep)
  }

  /** The member's conversations with news since a time, the latest first. */
  changedSince(member: string, ts: number): (Chat & Reading & { chatChanged: number })[] {
    return this.database
      .prepare<[string, number, number], Chat & Reading & { chatChanged: number }>(
        `SELECT chat.id, type, peer, chat.member, version, readVersion, joinVersion, removed, reader.changed,
          chat.changed AS chatChanged
         FROM reader JOIN chat ON chat.id = reader.chat
         WHERE reader.member = ? AND version > 0 AND (max(chat.changed, reader.changed) >= ? OR type = 'chat' AND EXISTS (
           SELECT 1 FROM reader other WHERE other.chat = chat.id AND other.changed >= ?))
         ORDER BY chat.changed DESC`,
      )
      .all(member, ts, ts)
  }

  /** Ids of messages that changed after they were sent. */
  changedMessages(chat: number, ts: number): string[] {
    return this.database
      .prepare<[number, number], string>(
        'SELECT id FROM message WHERE chat = ? AND changed >= ? AND changed > message.ts',
      )
      .pluck()
      .all(chat, ts)
  }

  private touch(chat: number) {
    this.database.prepare('UPDATE chat SET changed = ? WHERE id = ?').run(this.now(), chat)
  }

  private changeReader(chat: number, member: string) {
    this.database
      .prepare('UPDATE reader SET changed = ? WHERE member = ? AND chat = ?')
      .run(this.now(), member, chat)
  }
}
