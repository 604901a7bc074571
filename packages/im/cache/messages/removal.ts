import { fieldsOf, textOf } from '#common/json'
import type { Callbacks } from '#im/client'
import type { DeletedMessages } from '#im/client/messages/changes'
import { KWIMCache } from '../cache'
import type { IMMessage } from './message'

/** The lowest that is not 0, or else 0. */
const lowest = (values: number[]) =>
  values.reduce((least, value) => (least && value ? Math.min(least, value) : least || value), 0)

/** The messages of a chat record that were cached for that alone. */
function innerMessages({ messages = [] }: IMMessage): IMMessage[] {
  const cache = KWIMCache.getMessageManager()
  return messages.flatMap(({ id }) => {
    const cached = cache.get(id)
    const list = cached?.opposite && cache.messageList.get(cached.opposite.id)
    return cached && !list?.get(id) ? cached : []
  })
}

/** Lets go of the messages of conversations, but for the newest ones and those that are still on their way. */
function trim(conversationIds: string[], keep?: number): void {
  const messages = KWIMCache.getMessageManager()
  const newest = Math.max(Number(keep) || 0, 0)
  const removed = conversationIds.flatMap(id => trimList(id, newest))
  if (newest) removed.forEach(messages.forgetFile)
  else messages.filesList.clear()
  messages.removeAll([...removed, ...removed.flatMap(innerMessages)])
}

function trimList(conversationId: string, newest: number): IMMessage[] {
  const messages = KWIMCache.getMessageManager()
  const list = messages.listOf(conversationId)
  const removed = list.filter(({ temped }, position) => !temped && position < list.length - newest)
  list.removeAll(removed)
  if (removed.length) KWIMCache.changedList(list)

  const minVersion = lowest(list.map(({ sessionVersion }) => sessionVersion))
  const minDateline = lowest(list.map(({ dateline }) => dateline))
  KWIMCache.getDigestManager().resetVersionCache(conversationId, minVersion, minDateline)
  KWIMCache.getFileManager().removeFileList(conversationId)
  messages.records.delete(conversationId)
  messages.reported.delete(conversationId)
  if (KWIMCache.getConfig().isNotifyMessage(conversationId)) {
    KWIMCache.getNotifyManager().removeMessageList(conversationId, newest)
  }
  return removed
}

/** Messages leave the cache when their conversation is no longer shown. Stored ones stay stored. */
export const removal = () => ({
  removeCache(id: string): void {
    const messages = KWIMCache.getMessageManager()
    const message = messages.get(id)
    if (!message) return
    const list = message.opposite && messages.messageList.get(message.opposite.id)
    if (list?.get(id)) {
      list.remove(id)
      KWIMCache.changedList(list)
    }
    messages.forgetFile(message)
    messages.stopWaiting(id)
    messages.forgetUnsent(id)
    KWIMCache.getNotifyManager().removeCache(id)
    messages.remove(id)
  },

  /** Takes the message out of the files, unless its file has come again since. */
  forgetFile(message: IMMessage): void {
    const { filesList } = KWIMCache.getMessageManager()
    const fid = textOf(fieldsOf(message.data.content).fid)
    if (filesList.get(fid) === message) filesList.remove(fid)
  },

  /** Keeps the newest ones, and those that the service has not accepted yet. */
  removeMessageList(conversationId: string, keep?: number): void {
    trim([conversationId], keep)
  },

  /** Of all conversations but this one; without it of all. */
  removeMessageListExcept(conversationId?: string, keep?: number): void {
    const { messageList, records } = KWIMCache.getMessageManager()
    const others = messageList.keys().filter(id => id !== conversationId)
    trim(
      others.filter(id => messageList.get(id)?.length || records.has(id)),
      keep,
    )
  },

  /** Deletes messages for the user on all devices. The service's push then marks them here. */
  removeMessage({ chatId, packetIds, success, error }: Partial<DeletedMessages> & Callbacks): void {
    if (!chatId || !packetIds?.length) return error?.()
    KWIMCache.chat.removeMessage({ chatId, packetIds, success, error })
  },

  /** Deletes the stored messages of a conversation. */
  deleteMsgById(conversationId: string): void {
    void KWIMCache.database.message.deleteMsgWithId({ id: conversationId })
  },

  destory(): void {
    const messages = KWIMCache.getMessageManager()
    for (const id of messages.sendingList.keys()) messages.stopWaiting(id)
    messages.revokingList.clear()
    messages.updateRevokingTask()
    for (const list of [messages, messages.messageList, messages.filesList]) list.clear()
    const { records, reported, untold, takenBack } = messages
    const { laterEvents, laterMessages, streamingViewRequestRecords } = messages
    for (const one of [records, reported, untold, takenBack]) one.clear()
    for (const one of [laterEvents, laterMessages, streamingViewRequestRecords]) one.clear()
  },
})
