import type { ForwardTarget } from '#common/actions/forwarding'
import { textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { type ChatType, MESSAGE_CONTENT_TYPE, isText } from '#im/client'
import { copyFile } from '#web/shared/forwarding/copyFile'
import { relayOf, relayText } from '#web/shared/forwarding/relay'

async function sendWhole(message: IMMessage, target: ForwardTarget): Promise<boolean> {
  const isFile = message.data.contentType === MESSAGE_CONTENT_TYPE.FILE
  const copy = isFile ? await copyFile(message.data.content, target, message.from) : undefined
  return new Promise(resolve => {
    const request = {
      id: message.id,
      to: target.id || target.member_id || '',
      type: (target.type || 'chat') as ChatType,
      success: () => resolve(true),
      error: () => resolve(false),
    }
    KWIMCache.getMessageManager().forwardMessage(request, copy)
  })
}

/**
 * Sends a message on to a conversation. Says whether it got there; what the file service refuses rejects. A relay belongs
 * to its group: elsewhere it is the text that it shows. One without a text stays.
 */
export function sendOn(message: IMMessage, target: ForwardTarget): Promise<boolean> {
  const relay = isText(message.data.contentType) ? relayOf(message) : undefined
  if (!relay) return sendWhole(message, target)
  const content = relayText(relay).trim() || textOf(message.data.content).trim()
  if (!content) return Promise.resolve(false)
  return new Promise(resolve => {
    void KWIMCache.getMessageManager().sendMessage({
      to: target.id || target.member_id || '',
      type: (target.type || 'chat') as ChatType,
      dateline: message.dateline,
      contentType: MESSAGE_CONTENT_TYPE.TEXT,
      body: { content },
      success: () => resolve(true),
      error: () => resolve(false),
    })
  })
}
