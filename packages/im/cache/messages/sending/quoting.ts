import { readFields } from '#common/json'
import { MESSAGE_CONTENT_TYPE, isCard } from '#im/client'
import { KWIMCache } from '../../cache'
import type { IMMessage } from '../message'
import type { MessageSending } from '../records'

/** Of a card its record is quoted, since its text says little. */
function quotedText({ data: { content, extend, atuser } }: IMMessage): string {
  return JSON.stringify(
    isCard(extend) ? { extend: JSON.stringify(extend), content: content || '' } : { content, atuser },
  )
}

/** What a text carries that answers a message, beside what its writer gave it. */
export const getReplyExtend: MessageSending['getReplyExtend'] = ({ replyId, replyMessage, extend }) => {
  const quoted = (replyId && KWIMCache.getMessageManager().get(replyId)) || replyMessage
  const from = quoted?.fromRoster?.id ?? quoted?.from?.id
  if (!quoted || !from) return
  const { id, sessionVersion, dateline, data } = quoted
  const reply_message = {
    replySelf: from === KWIMCache.chat.getUserID(),
    id,
    sessionVersion,
    from,
    date: dateline || data.dateline || '',
    contentType: data.contentType || MESSAGE_CONTENT_TYPE.TEXT,
    content: quotedText(quoted),
  }
  return { reply_message, ...readFields(extend) }
}
