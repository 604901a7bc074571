import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '../constants'
import type { KWIMChat } from '../types'
import type { ForwardedMessage } from './records'

function isWhole({ id, contentType, dateline, content, type, from }: ForwardedMessage): boolean {
  if (!id || !contentType || !dateline || !content || !type || !from) return false
  return type === CHAT_TYPE.CHAT || (typeof from === 'object' && Boolean(from.room && from.roster))
}

/** The fields of a message that holds others; nothing when none of them is whole. */
export function mergedForward(chat: KWIMChat, preview: string, messages: readonly ForwardedMessage[]) {
  const jidUtil = chat.getJIDUtil()

  function senderOf({ type, from, resource }: ForwardedMessage): string {
    if (type === CHAT_TYPE.PUB_ACCOUNT) return jidUtil.buildUserJID(chat.getUserID())
    if (typeof from === 'object') return jidUtil.buildChatGroupJID(jidUtil.getNode(from.room), from.roster)
    return jidUtil.buildUserJID(jidUtil.getNode(from), from === chat.getUserID() ? resource : undefined)
  }

  // every line but the first keeps the break before it
  const lines = preview.split(/(?=\n)/)
  const whole = messages.map((message, index) => ({ message, line: lines[index] ?? '' }))
  const parts = whole.filter(({ message }) => isWhole(message))
  if (!parts.length) return
  return {
    content: parts.map(({ line }) => line).join(''),
    messages: parts.map(({ message }) => ({
      id: message.id,
      contentType: message.contentType,
      dateline: message.dateline,
      content: typeof message.content === 'string' ? message.content : JSON.stringify(message.content),
      from: senderOf(message),
    })),
    containfileNum: parts.filter(({ message }) => message.contentType === MESSAGE_CONTENT_TYPE.FILE).length,
  }
}
