import { type Fields, fieldsOf, fromJson, isRecord, readFields, textOf } from '#common/json'
import { logger } from '#common/logger'
import { type PlaceOnMap, buildStaticMapUrl } from '#common/messageText'
import { vuexBridge } from '#common/vuexBridge'
import type { CollectionRecord } from '#http/collection'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import { entityTypeOf } from '#web/shared/entityTypeOf'

/** What was saved, and where it was said. */
export interface Favourite {
  saved: CollectionRecord
  /** As text, however the service writes it. */
  kind: string
  /** "chat", "groupchat" or a public account. */
  chatType: string
  chatId: string
  /** The message, its extension as a record. */
  data: Fields
  /** Of messages that hold more than a text. */
  content: Fields
  extend: Fields
  group?: IMGroup
  /** Whose files these are: 1 the enterprise's, 2 personal ones. */
  entityType?: 1 | 2
  /** Nothing can be done with it but to let it go. */
  isUnreadable: boolean
}

const place = '10'

/** The message inside: JSON text, or the words themselves. */
function readMessage(given: unknown): Fields | undefined {
  if (isRecord(given)) return given
  if (typeof given !== 'string') return
  const message = fromJson(given)
  return isRecord(message) ? message : { content: given }
}

function readExtra({ extra, content, objId, favType }: CollectionRecord) {
  // older ones have none, and are what their line says
  const kept = typeof extra === 'string' && extra ? fromJson(extra) : { content: content ?? '' }
  const message = readMessage(fieldsOf(kept).content)
  if (!message) logger.error({ message: '消息数据解析异常', extra: { favId: objId, favType } })
  return { ...fieldsOf(kept), message }
}

export async function readFavourite(saved: CollectionRecord): Promise<Favourite> {
  const { message, path, ...chat } = readExtra(saved) as Fields & { message?: Fields }
  const kind = textOf(saved.favType)
  const [chatType, chatId] = [textOf(chat.chatType), textOf(chat.chatId)]
  const content = { ...fieldsOf(message?.content) }
  if (kind === place && !path) buildStaticMapUrl(content as PlaceOnMap)
  const extend = readFields(message?.extend)
  const group =
    chatType === 'groupchat' && chatId ? await KWIMCache.getGroupManager().getById(chatId) : undefined
  // a group that is no more has no library
  const otherwise = chatType === 'groupchat' ? 2 : undefined
  return {
    saved,
    kind,
    chatType,
    chatId,
    data: { ...message, extend },
    content,
    extend,
    group,
    entityType: entityTypeOf({ id: chatId, type: chatType }, group) ?? otherwise,
    isUnreadable: !message,
  }
}

/** The space that the files of a favourite belong to. */
export const getSpaceId = ({ entityType, group }: Favourite): string =>
  (entityType === 1 && group?.getSpaceId()) || textOf(vuexBridge.getLogonUser()?.qz_id)

export const isFromAccount = ({ chatType }: Favourite) => /^pubaccount(chat)?$/.test(chatType)
