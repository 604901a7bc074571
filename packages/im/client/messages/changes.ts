import { CHAT_TYPE, type ChatType } from '../constants'
import { imService } from '../requests/imService'
import { operation, tellWholeError } from '../requests/operation'
import type { KWIMChat } from '../types'

interface StoredMessage {
  id: string
  /** The conversation's other side. */
  to: string
}

/** What the user deletes of a conversation, which is named by its address. */
export interface DeletedMessages {
  chatId: string
  packetIds: { packetId: string; version: number }[]
}

interface FailedMessage extends StoredMessage {
  from: string
  /** JSON text of the body. */
  content: string
  contentType: number
  dateline: number
  /** The user's own device. */
  deviceType: string
  type: ChatType
}

/** What happens to a message afterwards: it is taken back, removed, or sent again. */
export function messageChanges(chat: KWIMChat) {
  const { http, im, own, withToken } = imService(chat)
  const jidUtil = chat.getJIDUtil()

  const revoke = (url: string, id: string, params: object) =>
    http.post(url, undefined, withToken(params)).then(() => ({ id }))

  return {
    revokeMessage: operation(({ id, to, type }: StoredMessage & { type?: ChatType }) => {
      if (!id || !to) return
      const [user, other] = [chat.getUserNode(), jidUtil.getNode(to)]
      return type === CHAT_TYPE.GROUP_CHAT
        ? revoke(im`revokeservice/groupmessage/${id}`, id, { userid: user, mucid: other })
        : revoke(im`revokeservice/personalmessage/${id}`, id, { fromuserid: user, touserid: other })
    }),
    /** By the owner or an administrator of the group. */
    revokeMessageByOther: operation(({ id, to, sender }: StoredMessage & { sender: string }) => {
      if (!id || !to || !sender) return
      const params = { sender: jidUtil.getNode(sender), mucid: jidUtil.getNode(to) }
      return revoke(im`revokeservice/${chat.getUserID()}/groupmessage/${id}`, id, params)
    }),
    /** For the user alone. `chatId` is the conversation's address. */
    removeMessage: operation(({ chatId, packetIds }: DeletedMessages) =>
      http.post<unknown>(own`remove/userChat/message`, { chatId, packetIds }, withToken()),
    ),
    /** Sends a message over HTTP that got no answer over the connection. */
    reSendMessage: operation((message: FailedMessage) => {
      const { id, from, to, content, contentType, dateline, deviceType, type } = message
      if (!id || !to || !from) return
      const url = type === CHAT_TYPE.CHAT ? own`temp/send/userPacket` : own`temp/send/mucPacket`
      const packet = { id, from, to, content, contentType, dateline, deviceType, type }
      return http
        .post<{ id?: string; state?: number; sessionVersion?: number; dateline?: number }>(url, packet)
        .then(answer => {
          chat.getConnection().doubt()
          return answer
        })
        .catch(tellWholeError)
    }),
    /** Tells devices of something. It reaches them as a push. */
    sendOnlineDeliverPacketByHttp: operation(
      ({ userIds, category, attributes }: { userIds: string[]; category: string; attributes: object }) =>
        http.post<unknown>(own`onlineDeliverPacket`, { userIds, category, attributes }).catch(tellWholeError),
    ),
  }
}
