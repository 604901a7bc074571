import { randomUUID } from 'node:crypto'
import type { ChatType } from '#im/client/constants'
import { withoutTokens } from '#im/client/connection/secrets'
import { OPCODE } from '#im/client/opcode'
import type { Database } from 'better-sqlite3'
import { Refusal } from '../http/reply'
import type { Addresses } from './addresses'
import type { Chat, Chats, StoredMessage } from './chats'
import type { Groups } from './groups'
import type { Device, Hub } from './hub'

export interface Outgoing {
  id?: string
  /** The member, or the public account, that writes. */
  from: string
  /** The id of the member, group or account written to; for an account's message, its reader. */
  to: string
  type: ChatType
  contentType: number
  /** JSON text of the body, or plain text. */
  content: string
  visibles?: string[]
  statRead?: number
  mentioned?: string[]
  /** A line of the service's own, which no switch of the group keeps back. */
  isNote?: boolean
}

/** What a client is told when its message is refused. */
export const refusedCode = 40302

const opcodes: Record<ChatType, number> = {
  chat: OPCODE.USER_MESSAGE.SEND,
  groupchat: OPCODE.CHATGROUP_MESSAGE.SEND,
  pubaccount: OPCODE.PUBACCOUNT_MESSAGE.SEND,
}

const hidden = '{"content":""}'

/** Takes messages in, numbers them and brings them to whoever takes part. */
export class Messenger {
  /** Called after a member has written to an account. */
  onAccountMessage?: (chat: Chat, message: StoredMessage) => void
  /** Called after something was written in a group. */
  readonly onGroupMessage: ((chat: Chat, message: StoredMessage) => void)[] = []

  constructor(
    readonly database: Database,
    readonly addresses: Addresses,
    readonly chats: Chats,
    readonly groups: Groups,
    readonly hub: Hub,
    private readonly knows: (type: ChatType, id: string) => boolean,
  ) {}

  /**
   * Stores and delivers a message; `accepted` runs in between, so that the sender hears first. A message that
   * comes again is accepted again and delivered once.
   */
  post(outgoing: Outgoing, device?: Device, accepted?: (message: StoredMessage) => void): StoredMessage {
    const { type, from, to } = outgoing
    if (!this.mayWrite(outgoing)) throw new Refusal(refusedCode, '消息被拒绝')
    const id = outgoing.id || randomUUID()
    const fromAccount = type === 'pubaccount' && this.knows('pubaccount', from)
    const chat = fromAccount ? this.chats.open(type, from, to) : this.chats.open(type, to, from)
    const known = this.chats.message(chat.id, id)
    if (known) {
      if (known.sender !== from) throw new Refusal(refusedCode, '消息 id 重复')
      accepted?.(known)
      return known
    }
    const message = this.database.transaction(() =>
      // the access token that some messages carry for an assistant is nobody else's business
      this.chats.append(chat, { ...outgoing, id, sender: from, content: withoutTokens(outgoing.content) }),
    )()
    accepted?.(message)
    this.deliver(chat, message, device)
    if (type === 'pubaccount' && !fromAccount) this.onAccountMessage?.(chat, message)
    if (type === 'groupchat') for (const hear of this.onGroupMessage) hear(chat, message)
    return message
  }

  /** Gives a message another body, and brings it once more to whoever takes part: cards grow after they were sent. */
  change(chat: Chat, id: string, content: string): void {
    const message = this.chats.message(chat.id, id)
    if (!message || message.revoker) return
    this.chats.rewrite(message, content)
    this.deliver(chat, { ...message, content })
  }

  /** Who takes part in a chat and can get something delivered. */
  participants = (chat: Chat): string[] =>
    chat.type === 'groupchat' ? this.groups.memberIds(chat.peer) : this.chats.readersOf(chat.id)

  /** The address under which a member knows a chat. */
  addressOf = (chat: Chat, member: string): string =>
    this.addresses.conversation(chat.type, this.chats.peerOf(chat, member))

  /** The sender's address as the readers see it. */
  senderAddress(chat: Chat, sender: string, device?: string): string {
    if (chat.type === 'groupchat') return this.addresses.group(chat.peer, sender)
    if (chat.type === 'chat') return this.addresses.user(sender, device)
    const account = this.addresses.account(chat.peer)
    return sender === chat.peer ? account : `${account}/${this.addresses.node(sender)}`
  }

  /** A message in the form of the history replies. */
  item(chat: Chat, message: StoredMessage, reader: string) {
    const { addresses } = this
    const isOwn = message.sender === reader
    const receiver = isOwn ? this.addressOf(chat, reader) : addresses.user(reader)
    return {
      packetId: message.id,
      sender:
        chat.type === 'pubaccount'
          ? this.senderAddress(chat, message.sender)
          : addresses.node(message.sender),
      receiver: chat.type === 'groupchat' ? addresses.node(reader) : receiver,
      content: contentFor(message, reader),
      contentType: message.contentType,
      ts: message.ts,
      sessionVersion: message.version,
      ...(chat.type === 'groupchat' && { mucid: addresses.group(chat.peer) }),
      ...(message.visibles && { visibles: JSON.parse(message.visibles) as string[] }),
      ...(message.revoker && { revokeUser: addresses.node(message.revoker) }),
    }
  }

  /** A record that tells devices of something that happened elsewhere. */
  push(
    members: string[],
    {
      category,
      from,
      group,
      attributes,
    }: { category: string; from: string; group?: string; attributes: object },
  ): void {
    const opcode = group ? OPCODE.MUCONLINEDELIVERPACKET.SEND : OPCODE.USERONLINEDELIVERPACKET.SEND
    const sender = group ? this.addresses.group(group, from) : this.addresses.user(from)
    const id = randomUUID()
    for (const member of members) {
      this.hub.tell(member, opcode, {
        id,
        from: sender,
        to: this.addresses.user(member),
        category,
        attributes,
      })
    }
  }

  private mayWrite({ type, from, to, isNote }: Outgoing): boolean {
    if (isNote) return true
    if (type === 'groupchat') return this.groups.maySpeak(to, from)
    return this.knows(type, to) || (type === 'pubaccount' && this.knows('pubaccount', from))
  }

  private deliver(chat: Chat, message: StoredMessage, device?: Device) {
    const { addresses, hub } = this
    const packet = {
      id: message.id,
      from: this.senderAddress(chat, message.sender, device?.name ?? 'mobile-v2.8'),
      type: chat.type,
      contentType: message.contentType,
      dateline: message.ts,
      sessionVersion: message.version,
      ...(message.visibles && { visibles: JSON.parse(message.visibles) as string[] }),
    }
    for (const member of this.participants(chat)) {
      if (!hub.isOnline(member)) continue
      const content = contentFor(message, member)
      if (member === message.sender) {
        const to = this.addressOf(chat, member)
        hub.tell(member, OPCODE.SYNC_MESSAGE.SEND, { ...packet, to, content }, device)
      } else {
        hub.tell(member, opcodes[chat.type], { ...packet, to: addresses.user(member), content })
      }
    }
  }
}

/** A message that was meant for some members shows nothing to the others. */
function contentFor(message: StoredMessage, reader: string): string {
  if (!message.visibles || message.sender === reader) return message.content
  return (JSON.parse(message.visibles) as string[]).includes(reader) ? message.content : hidden
}
