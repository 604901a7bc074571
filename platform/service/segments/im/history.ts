/*
 * Reads stored messages for a member: by version range, for many chats at once, by message id, or
 * as part of a combined forward. Chats are opened as the reader sees them, and groups are refused
 * to outsiders before any message is read. The batch routes share `batch`, which takes the chats
 * from the body, calls the route's own reading function and keys the results by the requested
 * address.
 */
import type { ChatType } from '#im/client/constants'
import { type Call, type Fields, isFields, listOfTexts } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import type { Chat, StoredMessage } from '../../im/chats'
import { chatAt } from './digests'
import { readerOf } from './guard'

/**
 * These words differ from those of the digest paths, where a group is 'room', so the two tables
 * cannot be swapped.
 */
const kinds: Record<string, ChatType> = { user: 'chat', groupchat: 'groupchat', pubaccount: 'pubaccount' }

/** Refuses the messages of a group to whoever is not in it. */
function checkMembership(call: Call, chat: Chat) {
  // Only groups have members to check; chats of other types pass.
  if (chat.type !== 'groupchat' || call.backend.messenger.groups.memberOf(chat.peer, readerOf(call))) return
  throw new Refusal(403, '您不在该群中', undefined, 403)
}

/** The entries of the body's `list`, each with the chat that it names. */
function requestedChats(call: Call): { address: string; entry: Fields; chat: Chat }[] {
  // A body without a list gives an empty reply, and entries that are not objects are dropped.
  const list = Array.isArray(call.fields.list) ? call.fields.list.filter(isFields) : []
  return list.map(entry => {
    const address = String(entry.chatId)
    const chat = chatAt(call, address)
    // One group that the reader is not in refuses the whole batch, not just its entry.
    checkMembership(call, chat)
    return { address, entry, chat }
  })
}

/** A reply that maps each requested address to its messages. */
function batch(call: Call, read: (chat: Chat, entry: Fields, reader: string) => StoredMessage[]) {
  const reader = readerOf(call)
  const { messenger } = call.backend
  // The reply is keyed by address, so if one is asked for twice the later entry stands.
  return Object.fromEntries(
    requestedChats(call).map(({ address, entry, chat }) => [
      address,
      read(chat, entry, reader).map(message => messenger.item(chat, message, reader)),
    ]),
  )
}

/**
 * Midnight by the server's time zone, not the member's; `setHours` returns the time in
 * milliseconds.
 */
const startOfDay = (now: number) => new Date(now).setHours(0, 0, 0, 0)

export const historyRoutes: Routes = {
  'GET /:me/msghistory/:kind/:id/version/:after/:upTo': call => {
    const { messenger } = call.backend
    const reader = readerOf(call)
    const { kind = '', id = '', after, upTo } = call.params
    const type = kinds[kind] ?? 'chat'
    const chat = messenger.chats.open(type, messenger.addresses.id(id), reader)
    checkMembership(call, chat)
    // Unreadable or zero values fall back: the range starts at 0, a page holds 100 messages and no
    // content type is filtered.
    const list = messenger.chats
      .window(chat.id, reader, Number(after) || 0, Number(upTo), {
        skip: Number(call.query.start) || 0,
        limit: Number(call.query.size) || 100,
        contentType: Number(call.query.contentType) || undefined,
      })
      .map(message => messenger.item(chat, message, reader))
    return { list, contactReadVersion: messenger.chats.contactReadVersion(chat, reader) }
  },

  'POST /:me/msghistory/batch/chat/unread': call =>
    batch(call, (chat, entry, reader) =>
      call.backend.messenger.chats.window(
        chat.id,
        reader,
        Number(entry.startVersion) || 0,
        Number(entry.endVersion ?? -1),
        { limit: 1000 },
      ),
    ),
  'POST /:me/msghistory/batch/chat/today': call =>
    batch(call, (chat, _, reader) =>
      call.backend.messenger.chats.since(chat.id, reader, startOfDay(call.backend.now())),
    ),
  'POST /msghistory/query/packetId': call =>
    batch(call, (chat, entry, reader) => {
      const { chats } = call.backend.messenger
      // Lookup by id takes no reader, so what came before the member joined is held back here:
      // with a join version of 40, message 40 is dropped and 41 kept. Ids that are not found drop
      // out in the same filter.
      const { joinVersion } = chats.readingOf(chat.id, reader)
      return listOfTexts(entry.packetIds)
        .map(id => chats.message(chat.id, id))
        .filter(message => message !== undefined && message.version > joinVersion) as StoredMessage[]
    }),

  /** Messages that somebody forwarded together, from whatever chat they came. */
  'POST /msghistory/:me/query/combine/packetId': call => {
    const { messenger } = call.backend
    const reader = readerOf(call)
    // One id can match messages in several chats, and each is judged by its own chat. The reader
    // must take part in it or have had the message forwarded to them; the rest are left out
    // without an error.
    const list = call.texts('packetIds').flatMap(id =>
      messenger.chats.messagesById(id).flatMap(message => {
        const chat = messenger.chats.get(message.chat)
        const maySee =
          chat && (messenger.participants(chat).includes(reader) || messenger.chats.isForwardedTo(reader, id))
        return maySee ? [messenger.item(chat, message, reader)] : []
      }),
    )
    return { list }
  },

  'POST /:me/msghistory/visibles/groupchat': call => {
    // Picks the messages that carry a list of who may see them. The list is stored as JSON text,
    // so it is parsed for the reply.
    const { chats } = call.backend.messenger
    const reader = readerOf(call)
    return Object.fromEntries(
      requestedChats(call).map(({ address, chat }) => [
        address,
        chats
          .window(chat.id, reader, 0, -1, { limit: 1000 })
          .filter(message => message.visibles)
          .map(({ id, version, visibles }) => ({
            packetId: id,
            sessionVersion: version,
            visibles: JSON.parse(visibles ?? '[]') as string[],
          })),
      ]),
    )
  },
}
