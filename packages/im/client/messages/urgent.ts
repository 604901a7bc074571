import { CHAT_TYPE, type ChatType } from '../constants'
import { imService } from '../requests/imService'
import { operation, tellWholeError } from '../requests/operation'
import type { KWIMChat } from '../types'

interface UrgentMessage {
  /** The conversation's address. */
  chatId: string
  type: ChatType
  packetId: string
  sessionVersion: number
  /** The members of a group on whom it is urged. */
  dingUserIds?: string[]
}

/** Messages that are urged on their readers. */
export function urgentMessages(chat: KWIMChat) {
  const { http, own } = imService(chat)
  const post = <Reply>(url: string, body: object) => http.post<Reply>(url, body).catch(tellWholeError)

  return {
    urgentMessage: operation(({ type, chatId, packetId, sessionVersion, dingUserIds }: UrgentMessage) => {
      const url = type === CHAT_TYPE.CHAT ? own`ding/userChat/message` : own`ding/mucChat/message`
      const readers = type === CHAT_TYPE.GROUP_CHAT && { dingUserIds }
      return post<{ result?: string }>(url, { chatId, packetId, sessionVersion, ...readers })
    }),
    markUrgentMessageRead: operation(({ chatId, dingPackets }: { chatId: string; dingPackets: string[] }) =>
      post<unknown>(own`read/ding/message`, { chatId, dingPackets }),
    ),
    getUrgentMessageReadState: operation(({ dingPackets }: { dingPackets: string[] }) =>
      post<{ list?: { packetId: string; unread: string[]; read: string[] }[] }>(
        own`ding/messages/read/member`,
        { dingPackets },
      ),
    ),
  }
}
