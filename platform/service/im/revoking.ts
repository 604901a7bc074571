import { openRecallTime, recallTime } from '../company/policy'
import { Refusal } from '../http/reply'
import type { Chat } from './chats'
import { groupKinds, kindOf } from './groups'
import type { Messenger } from './messenger'

/** Takes a message back: its writer for a while, a group's owner and administrators at any time. */
export function revoke(messenger: Messenger, chat: Chat, id: string, revoker: string, now: number): void {
  const { addresses, chats, groups } = messenger
  const message = chats.message(chat.id, id)
  if (!message) throw new Refusal(404, '消息不存在', undefined, 404)
  const group = chat.type === 'groupchat' ? groups.get(chat.peer) : undefined
  const affiliation = group && groups.memberOf(group.id, revoker)?.affiliation
  const isManager = affiliation === 'owner' || affiliation === 'admin'
  const time = group && kindOf(group) !== groupKinds.own ? openRecallTime : recallTime
  const isInTime = message.sender === revoker && now - message.ts <= time * 1000
  if (!isManager && !isInTime) throw new Refusal(403, '消息已无法撤回', undefined, 403)

  chats.revoke(message, revoker)
  messenger.push(messenger.participants(chat), {
    category: message.sender === revoker ? 'revoke' : 'revokedbymucowner',
    from: revoker,
    ...(chat.type === 'groupchat' && { group: chat.peer }),
    attributes: {
      packetId: id,
      sessionVersion: message.version,
      receiver: addresses.conversation(chat.type, chats.peerOf(chat, revoker)),
    },
  })
}
