/*
 * Puts together what a panel needs to show a chat record: its messages, its sender and the context
 * of its files. chatRecordOf starts from an id in the message cache and gets the context by way of
 * contextOf. Callers that already hold the messages use fileContextOf directly, so both ways yield
 * the same fields.
 */
import { type Fields, fieldsOf, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { senderOf } from '#web/shared/senders'
import { fileGroupId } from '../file/fileRecord'

/** A chat record as its panel shows it, whoever has it. */
export interface ChatRecord {
  id?: string
  title: string
  messages: IMMessage[]
  /** Who put it together, and answers for its words. */
  sender?: ReturnType<typeof senderOf>
  entityType?: number
  /** Where its files belong. */
  fileContext: Fields
}

const isFile = ({ data }: IMMessage) => data.contentType === MESSAGE_CONTENT_TYPE.FILE

/**
 * The group and creator are those of the record as a whole, not of its single messages.
 */
interface Sent {
  messages: readonly IMMessage[]
  entityType?: number
  group?: IMGroup
  creator: { id?: string; name?: string }
}

export function fileContextOf({ messages, entityType, group, creator }: Sent): Fields {
  // One file is enough for a context; a record of texts alone gets an empty one.
  if (!messages.some(isFile)) return {}
  return {
    fileQzId: entityType === 1 ? (group?.spaceId ?? '') : 0,
    groupId: fileGroupId(group),
    typeForSelect: group?.getGroupTypeForSelect() ?? '',
    creator: creator.id,
    creatorName: creator.name,
  }
}

function contextOf({ from, fromRoster, messages = [] }: IMMessage, entityType?: number): Fields {
  // In a group, from is the group and fromRoster the person; otherwise from is the person, and
  // there is no group.
  const group = from instanceof IMGroup ? from : undefined
  const name = fromRoster?.name ?? textOf(fieldsOf(from).spellName)
  return fileContextOf({ messages, entityType, group, creator: { id: (fromRoster ?? from)?.id, name } })
}

/** What the message with this id brought along. */
export function chatRecordOf(id: string, entityType?: number): ChatRecord {
  // An id that the cache does not know gives a record with an empty title and no messages instead
  // of an error.
  const message = KWIMCache.getMessageManager().get(id)
  return {
    id,
    title: textOf(message?.data.title),
    messages: message?.messages ?? [],
    sender: message && senderOf(message),
    entityType,
    fileContext: message ? contextOf(message, entityType) : {},
  }
}
