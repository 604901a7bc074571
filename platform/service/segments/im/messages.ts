/*
 * Answers the requests that resend, revoke, delete and urge messages or report who has read them.
 * Handlers take the asking member from readerOf, find the conversation and leave the actual work
 * to a backend service such as messenger, replies or urgent. The read reports for groups pass
 * groupActions.require first and go on with the group id it returns. A request's path tells chats
 * from group chats, but conversations with accounts are recognised by looking up the peer.
 */
import type { ChatType } from '#im/client/constants'
import { type Call, isFields, listOfTexts } from '../../http/call'
import { Refusal, badRequest } from '../../http/reply'
import type { Routes } from '../../http/routes'
import { readFigures, readersOf } from '../../im/readStatistics'
import { revoke } from '../../im/revoking'
import { chatAt } from './digests'
import { readerOf } from './guard'

const idIn = (call: Call, name: string) => call.backend.messenger.addresses.id(call.text(name))

/** Requests about messages to accounts come by the paths of the other kinds. */
const typeAt = (call: Call, peer: string, otherwise: ChatType): ChatType =>
  call.backend.accounts.get(peer) ? 'pubaccount' : otherwise

/**
 * Builds one handler per kind of conversation, because the routes differ just in the type and in
 * the field that names the peer.
 */
function revokeIn(type: ChatType, peerField: string) {
  return (call: Call) => {
    const { messenger, now } = call.backend
    const revoker = readerOf(call)
    const peer = idIn(call, peerField)
    // The peer has to be turned into an id before this, since typeAt looks it up among the
    // accounts by id.
    const chat = messenger.chats.open(typeAt(call, peer, type), peer, revoker)
    revoke(messenger, chat, call.text('id'), revoker, now())
    return { id: call.text('id') }
  }
}

/** Sends a message again that got no answer over the connection. The device that asks knows it already. */
function resend(type: ChatType) {
  return (call: Call) => {
    const { messenger } = call.backend
    const from = readerOf(call)
    const to = idIn(call, 'to')
    // The client's own id is kept, so the message has the same identity as in the first attempt. A
    // contentType that is missing, not a number or 0 becomes 2, while '4' gives 4.
    const outgoing = {
      id: call.text('id'),
      from,
      to,
      type: typeAt(call, to, type),
      contentType: Number(call.text('contentType')) || 2,
      content: call.text('content'),
    }
    // Devices are matched by name and the first match wins. Without a match, post gets undefined
    // in its place.
    const device = messenger.hub.of(from).find(({ name }) => name === call.text('deviceType'))
    const message = messenger.post(outgoing, device)
    // Version and time come from the message that post returned, not from the request.
    return { id: message.id, state: 1, sessionVersion: message.version, dateline: message.ts }
  }
}

/** A message of a group that the one who asks is in. */
function groupMessage(call: Call, packetId: string) {
  const { messenger, groupActions } = call.backend
  const { id } = groupActions.require(idIn(call, 'group'), readerOf(call))
  const chat = messenger.chats.open('groupchat', id, '')
  // The search is tied to the chat of the group that was just checked, so the packet id alone is
  // not enough to reach a message.
  const message = messenger.chats.message(chat.id, packetId)
  if (!message) throw new Refusal(404, '消息不存在', undefined, 404)
  return { chat, message }
}

function urge(call: Call) {
  const { messenger, urgent } = call.backend
  const reader = readerOf(call)
  const chat = chatAt(call, call.text('chatId'))
  const message = messenger.chats.message(chat.id, call.text('packetId'))
  // One test covers two cases: a message that is not found has an undefined sender, which differs
  // from the reader too. Past this line the message exists and is the reader's own.
  if (message?.sender !== reader) throw badRequest('只能加急自己的消息')
  // The function is handed to map without its object, so it has to work without "this".
  const chosen = call.texts('dingUserIds').map(messenger.addresses.id)
  const readers = messenger.participants(chat).filter(member => member !== reader)
  // With no choice, everybody but the sender is urged. Otherwise the choice is cut down to
  // participants: with members A, B and C, sender A and the choice B and X, just B is urged. A
  // choice that matches nobody gives an empty list, not everybody.
  urgent.urge(chat, message, chosen.length ? readers.filter(member => chosen.includes(member)) : readers)
  return { result: 'success' }
}

export const messageRoutes: Routes = {
  'POST /:me/temp/send/userPacket': resend('chat'),
  'POST /:me/temp/send/mucPacket': resend('groupchat'),

  'POST /revokeservice/personalmessage/:id': revokeIn('chat', 'touserid'),
  'POST /revokeservice/groupmessage/:id': revokeIn('groupchat', 'mucid'),
  'POST /revokeservice/:me/groupmessage/:id': revokeIn('groupchat', 'mucid'),
  'POST /:me/remove/userChat/message': call => {
    const { messenger } = call.backend
    const reader = readerOf(call)
    const chatId = call.text('chatId')
    // The field may hold one value or a list, and each item may be an id or an object with a
    // packetId. Both 'a' and [{ packetId: 'a' }] come out as ['a'].
    const packetIds = listOfTexts(
      [call.fields.packetIds].flat().map(one => (isFields(one) ? one.packetId : one)),
    )
    messenger.chats.deleteFor(chatAt(call, chatId).id, reader, packetIds)
    // Goes to the member who deleted and to nobody else in the conversation, with the chatId as
    // the client wrote it.
    messenger.push([reader], { category: 'removeMessage', from: reader, attributes: { chatId, packetIds } })
    return {}
  },

  'GET /:me/rooms/msgStatRead/:group': call => {
    const { messenger, groupActions } = call.backend
    const reader = readerOf(call)
    const { id } = groupActions.require(idIn(call, 'group'), reader)
    const chat = messenger.chats.open('groupchat', id, '')
    // The defaults differ on purpose of the operators: an absent endVersion gives -1, but a given
    // '0' stays 0. Of the window, just the reader's own messages with a statRead above 0 are
    // reported.
    const list = messenger.chats
      .window(chat.id, reader, Number(call.query.startVersion) || 0, Number(call.query.endVersion ?? -1))
      .filter(message => message.statRead > 0 && message.sender === reader)
      .map(message => readFigures(messenger, chat, message))
    return { list }
  },
  'GET /:me/rooms/msgStatRead/:group/replyBatch': call => {
    const { messenger, groupActions, replies, now } = call.backend
    const reader = readerOf(call)
    const { id } = groupActions.require(idIn(call, 'group'), reader)
    const chat = messenger.chats.open('groupchat', id, '')
    const [after, upTo] = [Number(call.query.startVersion) || 0, Number(call.query.endVersion ?? -1)]
    return { list: replies.within(chat, reader, after, upTo), ts: now() }
  },
  'GET /:me/rooms/msgStatRead/:group/replyMem/:packetId': call => {
    // Going through groupMessage ties the replies to a message that was found in this group.
    const { message } = groupMessage(call, call.text('packetId'))
    return call.backend.replies.of(message.id, readerOf(call))
  },
  'GET /:me/rooms/msgStatRead/:group/readMem/:packetId': call => {
    const { messenger } = call.backend
    const { chat, message } = groupMessage(call, call.text('packetId'))
    // The full asked list is returned here, whether or not someone has read; the nonAt request
    // below returns those who have not.
    const { asked, read } = readersOf(messenger, chat, message)
    return {
      list: asked.map(id => messenger.addresses.user(id)),
      readMem: read.map(id => messenger.addresses.user(id)),
    }
  },
  'POST /:me/rooms/msgStatRead/:group/nonAt/readMem': call => {
    const { messenger } = call.backend
    const { chat, message } = groupMessage(call, call.text('packetId'))
    const { asked, read } = readersOf(messenger, chat, message)
    // With A, B and C asked and B in the read list, A and C remain.
    const unread = asked.filter(member => !read.includes(member))
    return {
      readMems: read.map(id => messenger.addresses.user(id)),
      unreadMems: unread.map(id => messenger.addresses.user(id)),
    }
  },

  'POST /:me/ding/userChat/message': urge,
  'POST /:me/ding/mucChat/message': urge,
  'POST /:me/read/ding/message': call => {
    call.backend.urgent.read(chatAt(call, call.text('chatId')), readerOf(call), call.texts('dingPackets'))
    return { result: 'success' }
  },
  'POST /:me/ding/messages/read/member': call => ({
    list: call.texts('dingPackets').map(id => call.backend.urgent.readersOf(id)),
  }),
}
