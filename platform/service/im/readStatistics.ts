import type { Chat, StoredMessage } from './chats'
import type { Messenger } from './messenger'

/** Who of a message's readers has read it, and who should. */
export function readersOf({ chats, groups }: Messenger, chat: Chat, message: StoredMessage) {
  const asked = message.mentioned
    ? (JSON.parse(message.mentioned) as string[])
    : groups.memberIds(chat.peer).filter(member => member !== message.sender)
  const read = asked.filter(member => chats.readingOf(chat.id, member).readVersion >= message.version)
  return { asked, read }
}

/** The figures of a group message that mentions somebody. Where it mentions everybody, its sender counts too. */
export function readFigures(messenger: Messenger, chat: Chat, message: StoredMessage) {
  const { asked, read } = readersOf(messenger, chat, message)
  return {
    packetId: message.id,
    sessionVersion: message.version,
    statRead: message.statRead,
    ...(message.statRead === 1
      ? { readCount: read.length + 1 }
      : { readCount: read.length, occupantCount: asked.length }),
  }
}

/** Tells the writer of a mention how far it has been read. */
export function reportFigures(messenger: Messenger, chat: Chat, message: StoredMessage, from: string): void {
  if (!message.statRead) return
  const attributes = readFigures(messenger, chat, message)
  messenger.push([message.sender], { category: 'statRead', from, group: chat.peer, attributes })
}

/** Tells the writers of mentions in a group that somebody has read on. */
export function reportReading(
  messenger: Messenger,
  chat: Chat,
  reader: string,
  from: number,
  to: number,
): void {
  const { chats } = messenger
  for (const message of chats.window(chat.id, reader, from, to, { limit: 500 })) {
    if (message.sender !== reader) reportFigures(messenger, chat, message, reader)
  }
}
