import { type Fields, fieldsOf, readFields, recordsOf, textOf } from '#common/json'
import { overtaking } from '#common/overtaking'
import type { ChatType } from '#im/client'
import { KWIMCache } from '../cache'
import { persist } from '../persist'
import { IMMessage } from './message'
import type { LaterMessages } from './records'

const SINGLE_CHAT = 1
const OTHERS = 2

/** What the service keeps of a message, so that the list can show it on any device. */
function itemOf(message: IMMessage) {
  const { id, type, opposite, from, fromRoster, dateline: ts, sessionVersion, data } = message
  const isChat = type === 'chat'
  const resourceId = opposite?.id ?? ''
  const sender = from?.id === 'mobile' ? resourceId : from?.id
  const userId = isChat ? sender : fromRoster?.id
  const body = { contentType: data.contentType, sessionVersion, ts, message: JSON.stringify(data), userId }
  const resourceType = isChat ? SINGLE_CHAT : OTHERS
  return { messageId: id, resourceType, resourceId, ts, messageContent: JSON.stringify(body) } as const
}

function getLaterMessageInfo(item: Fields): IMMessage | undefined {
  const { message: content, contentType, userId, sessionVersion, ts } = readFields(item.messageContent)
  const isChat = Number(item.resourceType) === SINGLE_CHAT
  const [sender, resourceId] = [textOf(userId), textOf(item.resourceId)]
  const type: ChatType = isChat ? 'chat' : 'groupchat'
  const message = KWIMCache.chat.parseMessageBody(
    {
      id: textOf(item.messageId),
      type,
      content,
      contentType: Number(contentType),
      mucid: resourceId,
      sender,
      sessionVersion: Number(sessionVersion) || 0,
      ts: Number(ts) || 0,
      ...(isChat ? { from: sender, to: resourceId } : { receiver: KWIMCache.chat.getUserID() }),
    },
    type,
  )
  if (!message) return
  const { id: laterEventId, timeDelta } = item as { id: string; timeDelta?: unknown }
  return Object.assign(new IMMessage(message), { laterEventId, timeDelta })
}

/** Messages that the user has put off. The list lies with the service, and pushes tell what changes on it. */
export function laterMessages(): LaterMessages {
  const laterEvents = new Map<string, string>()
  const laterMessages = new Map<string, string>()
  const changes = overtaking()

  function clear(): void {
    laterEvents.clear()
    laterMessages.clear()
  }

  const operations: LaterMessages = {
    laterEvents,
    laterMessages,

    updateLaterEvents({ id, messageId }) {
      if (!id) return
      changes.note(String(id))
      laterEvents.set(String(id), messageId)
      laterMessages.set(messageId, String(id))
    },

    removeLaterEvents(id) {
      changes.note(String(id))
      laterMessages.delete(laterEvents.get(String(id)) ?? '')
      laterEvents.delete(String(id))
    },

    getLaterMessageInfo,

    getLaterEvent: messageId => laterMessages.get(messageId) ?? '',

    getLaterMessageIds({ token = KWIMCache.getAccessToken() ?? '', error } = {}) {
      persist('getLaterMessageIds', KWIMCache.chat.getLaterMessageIds, {
        watch: changes.watch(),
        token,
        error,
        success(answer) {
          const { allIdList } = fieldsOf(answer.data)
          if (!Array.isArray(allIdList)) return
          // others may have been handled on the phone
          clear()
          for (const { id, messageId } of recordsOf(allIdList)) {
            operations.updateLaterEvents({ id: textOf(id), messageId: textOf(messageId) })
          }
        },
      })
    },

    addLaterMessage({ message, ...request }) {
      if (message) KWIMCache.chat.addLaterMessage({ ...request, data: itemOf(message) })
    },

    finishLaterMessage(request) {
      if (request.id) KWIMCache.chat.finishLaterMessage(request)
    },

    getLaterMessageList({ success, ...request }) {
      KWIMCache.chat.getLaterMessageList({
        ...request,
        success(answer) {
          const { groupPostMessageList, total } = fieldsOf(answer.data)
          const list = recordsOf(groupPostMessageList).flatMap(item => getLaterMessageInfo(item) ?? [])
          success?.({ list, total: Number(total) || 0 })
        },
      })
    },

    getLaterCount: request => KWIMCache.chat.getLaterCount(request),

    handleAllLaterMessage({ success, ...request }) {
      KWIMCache.chat.handleAllLaterMessage({
        ...request,
        success(answer) {
          clear()
          success?.(answer)
        },
      })
    },
  }
  return operations
}
