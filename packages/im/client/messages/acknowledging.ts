import type { ChatType } from '../constants'
import { JumpPacket } from '../frame'
import { OPCODE } from '../opcode'
import type { KWIMChat, ReceiptState } from '../types'

interface ReadMessage {
  id: string
  to: string
  type: ChatType
  /** Everything up to this version has been read. */
  sessionVersion: number
}

interface MentionReply {
  /** The group's id, and that of the mentioned member who answers. */
  to: string
  from: string
  /** The message that mentions the member. */
  id: string
  reply?: 'on' | 'off'
  /** 2 for a member by name, 1 for everybody. */
  atType?: 1 | 2
  nickname?: string
  tenantId?: string
}

/** Tells others that the user has read or answered something. Nobody answers to that. */
export function acknowledging(chat: KWIMChat) {
  const jidUtil = chat.getJIDUtil()

  function sendReceiptsPacket({
    id,
    to,
    type,
    sessionVersion,
    state,
  }: ReadMessage & { state: ReceiptState }) {
    const dateline = chat.getServerNow()
    const packet = { to: jidUtil.buildConversationJID(to, type), dateline, sessionVersion, id, state }
    chat.getConnection().send(new JumpPacket(packet, OPCODE.RECEIPTS.SEND))
  }

  const read = (state: ReceiptState) => (message: ReadMessage) => {
    if (message?.id) sendReceiptsPacket({ ...message, state })
  }

  return {
    sendReceiptsPacket,
    sendReadedReceiptsPacket: read(2),
    /** For a message of the user's own digital assistant. */
    sendMyChatBotReadedReceiptsPacket: read(6),
    sendAtReplyPacket(answer?: MentionReply): void {
      if (!answer) return
      const { to, from, id: packetId, reply = 'on', atType, nickname, tenantId } = answer
      const packet = {
        category: 'atReply',
        to: jidUtil.buildChatGroupJID(jidUtil.getNode(to)),
        from: jidUtil.buildUserJID(jidUtil.getNode(from)),
        attributes: { reply, packetId, ...(reply === 'on' && { atType, nickname, tenantId }) },
      }
      chat.getConnection().send(new JumpPacket(packet, OPCODE.MUCONLINEDELIVERPACKET.SEND))
    },
  }
}
