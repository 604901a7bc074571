/*
 * Sends several messages to each chosen target as one merged record. The files among them are
 * copied for the target first, because the record carries the answer of that copying; then the
 * record goes out, and after it the user's note. The targets run side by side and fail one by one,
 * and the answer lists those whose record has left.
 */
import type { ForwardTarget } from '#common/actions/forwarding'
import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import { IMMessage } from '#im/cache/messages/message'
import { type ChatType, MESSAGE_CONTENT_TYPE } from '#im/client'
import { tellRefusal } from '#web/shared/forwarding/forwardToast'
import { forwardFile } from './forwardFile'
import { sendForwardNote } from './sendForwardNote'

interface Request {
  members: readonly ForwardTarget[]
  /** Records, or the ids of messages. */
  messages: readonly (object | string)[]
  /** The conversation that they come from. */
  entity?: object
  title?: string
  /** A merged message whose own messages are sent on. */
  id?: string
}

/**
 * Ids are looked up in the cache. Whatever turns out to be no message is left out without a word.
 */
const findMessages = (given: Request['messages']) =>
  given.flatMap(one => {
    const message = typeof one === 'string' ? KWIMCache.getMessageManager().get(one) : one
    return message instanceof IMMessage ? [message] : []
  })

/** Sends several messages on as one record. Answers with those who got it. */
export async function mergeForwardWithFiles({ members, messages: given, entity, title, id }: Request) {
  const messages = findMessages(given)
  const files = messages
    .filter(({ data }) => data.contentType === MESSAGE_CONTENT_TYPE.FILE)
    .map(({ data }) => fieldsOf(data.content))
  const fileNames = files.map(({ name, title: other }) => textOf(name) || textOf(other))
  // A file without a `fid` cannot be copied, though its message still goes into the record. When
  // no ids are left, the file service is not asked at all.
  const fids = files.map(({ fid }) => textOf(fid)).filter(Boolean)
  const extra = { messageId: id, targetCount: members.length, fileNames }
  logger.info({ message: '开始合并转发消息', extra })

  async function sendTo(target: ForwardTarget): Promise<boolean> {
    const copies = fids.length ? await forwardFile({ target, source: entity, fids }) : undefined
    const hasLeft = await new Promise<boolean>(resolve => {
      KWIMCache.getMessageManager().sendMergeFowardMessage(
        {
          to: target.id || target.member_id || '',
          type: (target.type || 'chat') as ChatType,
          ids: messages.map(message => message.id),
          title,
          success: () => resolve(true),
          error: () => resolve(false),
        },
        copies ? { id, data: copies, fileEdit: true } : { id },
      )
    })
    // Only after the record has left, so that no note stands in a conversation without it.
    if (hasLeft) sendForwardNote(target)
    return hasLeft
  }

  // The catch sits on each target: a single refusal would otherwise reject the whole and hide who
  // was reached. Results keep the order of `members`, so with true, false, true the first and
  // third are returned.
  const isSent = await Promise.all(members.map(target => sendTo(target).catch(tellRefusal)))
  return members.filter((_member, index) => isSent[index])
}
