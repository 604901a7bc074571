import { type Fields, numberIn, textOf } from '#common/json'
import { bridge } from '#common/shell'
import { fetchDigestBatch } from '#web/shared/digestBatch'

/** Answers a page of the built-in browser that sums up a chat's day. The caller knows that the page may read it. */
export async function sendChatMessagesToWebview(request: Fields): Promise<void> {
  const { currentUserId, webviewCode } = request
  const [type, msgType, chatId] = [textOf(request.type), textOf(request.msgType), textOf(request.chatId)]
  const chatType = request.chatType === 'groupchat' ? 'groupchat' : 'chat'
  const { groupMessages, ...batch } = await fetchDigestBatch({
    sessions: [{ chatId, type: chatType }],
    msgType: msgType === 'unread' ? 'unread' : 'today',
  })
  const page = numberIn(request.webContentsId)
  if (page === undefined) return
  const found = groupMessages?.[chatId]?.messages
  const data = {
    chatType,
    chatId,
    currentUserId,
    webviewCode,
    ...batch,
    ...(found?.length ? { messages: found } : { groupMessages }),
  }
  // Another page may have come to the tab meanwhile.
  const { origin: to } = new URL(textOf(request.pageAddress))
  bridge()?.sendTo(page, 'dataSync.sendPostMessage', { type: `${type}/${msgType}`, data }, { to })
}
