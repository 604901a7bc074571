/*
 * Tells a member's devices which conversations changed, takes a conversation off the member's list
 * and reports read positions. The digest works from the time of the device's last request: with
 * none it is a full load, otherwise it adds changed messages and groups left since. `chatAt`,
 * which turns an address into a chat as the asking member sees it, also serves the message
 * history.
 */
import type { ChatType } from '#im/client/constants'
import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'
import type { Chat } from '../../im/chats'
import { readerOf } from './guard'

/**
 * Maps the word in the path to a chat type; an unknown word is treated as 'chat' where it is used.
 */
const kinds: Record<string, ChatType> = { user: 'chat', room: 'groupchat', pub: 'pubaccount' }

/** The conversation that an address means to the one who asks. */
export function chatAt(call: Call, address: string): Chat {
  const { addresses, chats } = call.backend.messenger
  return chats.open(addresses.typeOf(address), addresses.id(address), readerOf(call))
}

export const digestRoutes: Routes = {
  'GET /:me/contactsmessage/digests': call => {
    const { messenger, urgent, now } = call.backend
    const { addresses, chats, groups } = messenger
    const reader = readerOf(call)
    const since = Number(call.query.startDate) || 0
    // Taken before the lists are read, so a change that comes later falls after the `ts` a device
    // gets back.
    const ts = now()
    const list = chats
      .changedSince(reader, since)
      .slice(0, Number(call.query.size) || undefined)
      .map(({ readVersion, removed, chatChanged, ...chat }) => {
        const last = chats.last(chat.id, reader)
        // On a full load there is nothing on the device to correct, so changed messages are looked
        // up only when a start time came.
        const changed = since ? chats.changedMessages(chat.id, since) : []
        // A conversation with no last message for this reader has no `lastMessage` at all, and its
        // time falls back to when the chat itself changed.
        return {
          jid: messenger.addressOf(chat, reader),
          state: removed ? 'remove' : 'exists',
          sessionVersion: chat.version,
          readedVersion: readVersion,
          contactReadedVersion: chats.contactReadVersion(chat, reader),
          lastContactTime: last?.ts ?? chatChanged,
          mdPacketIds: changed,
          ...(last && { lastMessage: JSON.stringify(messenger.item(chat, last, reader)) }),
        }
      })
    // A device that was away when the member left a group has its conversation still.
    const left = (since ? groups.leftSince(reader, since) : []).map(id => ({
      jid: addresses.group(id),
      state: 'remove',
    }))
    const map = { removePacketIds: chats.deletedSince(reader, since), ...urgent.listOf(reader) }
    return { ts, list: [...list, ...left], map }
  },

  'POST /:me/remove/contacts/:kind/:id': call => {
    const { addresses, chats } = call.backend.messenger
    const reader = readerOf(call)
    const type = kinds[call.params.kind ?? ''] ?? 'chat'
    const peer = addresses.id(call.params.id ?? '')
    // The conversation is unlisted for this reader alone, and the push goes to the same member, so
    // that their other devices drop it too.
    chats.unlist(chats.open(type, peer, reader).id, reader)
    call.backend.messenger.push([reader], {
      category: 'removeContacts',
      from: reader,
      attributes: { bareJID: addresses.conversation(type, peer) },
    })
    return true
  },

  'POST /:me/msghistory/chat/sessionVersion': call => {
    const { chats } = call.backend.messenger
    const reader = readerOf(call)
    // A body that is not an array counts as no addresses, and the reply is an empty object.
    const addresses = Array.isArray(call.content) ? call.content.map(String) : []
    return Object.fromEntries(
      addresses.map(address => {
        const chat = chatAt(call, address)
        return [
          address,
          { readVersion: chats.readingOf(chat.id, reader).readVersion, sessionVersion: chat.version },
        ]
      }),
    )
  },
}
