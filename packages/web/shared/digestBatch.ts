/*
 * Gathers the messages of several conversations, with the names and photos of the people in them.
 * Rows are read in parallel batches and reduced to messages, and a category can add its list of
 * chats. On the way ids are flagged as `true` in a shared `rosters` record, which
 * `resolveDigestRosters` then turns into names and photos. It therefore has to run after
 * everything that flags, also when a caller combines it with `resolveDigestChatList`.
 */
import type { DigestBatchData, DigestChat, DigestMessage } from '#common/hostedPages'
import { fieldsOf, fromJson, numberIn, recordsOf, textIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import { type ChatType, ask } from '#im/client'

export interface DigestSession {
  chatId: string
  type: 'chat' | 'groupchat'
  /** Only for unread messages: those above the first version, up to the last. */
  startVersion?: number
  endVersion?: number
}

interface NamedSession extends Pick<DigestSession, 'chatId' | 'type'> {
  name?: string
}

/** What the panel of a category of conversations adds. */
export interface DigestOption {
  allSessions?: NamedSession[] | Record<string, NamedSession>
  isFirstEnter?: boolean
  isAll?: boolean
  /** Of the category. */
  id?: string
  name?: string
}

/** Whose names and photos belong to the answer: `true` until they are looked up. */
export type DigestRosters = Record<string, true | DigestBatchData['rosters'][string]>

/**
 * Rows by conversation id. An empty list means that there was nothing to read; an absent key means
 * that the request failed.
 */
type Rows = Record<string, readonly object[]>

/** So many conversations in a request: it stays small, and the others are under way meanwhile. */
const batchSize = 5
const texts = 2
const cards = 18

/**
 * Undefined gives an empty list, but null would throw. From a record, integer-like keys come first
 * in ascending order, whatever order they were added in.
 */
const valuesOf = <Item>(given: readonly Item[] | Record<string, Item> = []): Item[] => Object.values(given)

/**
 * Doesn't reject when a request fails: its conversations are then absent from the result, which is
 * how `fetchDigestBatch` finds them.
 */
async function readBatch(list: readonly DigestSession[], isUnread: boolean): Promise<Rows> {
  const messages = KWIMCache.getMessageManager()
  try {
    // The `await` keeps a rejection inside the `try`; returning the bare promise would bypass the
    // `catch`.
    if (!isUnread) return await ask(messages.getTodayByBatch, { list: [...list] })
    const ranges = list.map(({ startVersion = 0, endVersion = 0, ...session }) => ({
      ...session,
      startVersion,
      endVersion,
    }))
    return await ask(messages.getMsgByBatch, { list: ranges })
  } catch {
    // the others are still of use
    return {}
  }
}

/**
 * Starts all batches before waiting for one. Twelve sessions become slices of 5, 5 and 2. If an id
 * occurs in two batches, the later batch's rows win.
 */
async function readRows(sessions: readonly DigestSession[], isUnread: boolean): Promise<Rows> {
  const batches = []
  for (let start = 0; start < sessions.length; start += batchSize) {
    batches.push(readBatch(sessions.slice(start, start + batchSize), isUnread))
  }
  return Object.assign({}, ...(await Promise.all(batches))) as Rows
}

const isChat = (type: unknown): type is ChatType & DigestMessage['type'] =>
  type === 'chat' || type === 'groupchat'

/** Nothing for what is neither text nor card, or says nothing. */
function digestMessage(given: object): DigestMessage | undefined {
  const row = fieldsOf(given)
  const { type, contentType } = row
  if (!isChat(type) || (contentType !== texts && contentType !== cards)) return undefined
  // Content may be JSON text or plain text; what doesn't parse stands for itself. The text '0'
  // parses to 0 and is dropped by the next check.
  const parsed = typeof row.content === 'string' ? (fromJson(row.content) ?? row.content) : row.content
  if (!parsed) return undefined
  // Plain text has no `content` field, so the default puts the row's own text there.
  const { content = row.content, atuser } = fieldsOf(parsed)
  const conversation = textOf(row.oppositeId)
  return {
    msgId: textOf(row.id) || textOf(row.packetId),
    contentType,
    type,
    dateline: numberIn(row.dateline) || numberIn(row.ts) || 0,
    msgVersion: numberIn(row.sessionVersion) ?? 0,
    content,
    senderId: KWIMCache.chat.getJIDUtil().getID(textOf(row.senderId) || textOf(row.sender)) ?? '',
    ...(Array.isArray(atuser) && { atUser: atuser.map(textIn) }),
    ...(conversation && { id: conversation }),
  }
}

function groupMessages(rows: Rows, rosters: DigestRosters): NonNullable<DigestBatchData['groupMessages']> {
  const found = Object.entries(rows).flatMap(([id, list]) => {
    // Caught per conversation, so that one with unreadable rows doesn't cost the others their
    // messages.
    try {
      const messages = list.map(digestMessage).filter(message => message !== undefined)
      const people = messages.flatMap(({ senderId, atUser = [] }) => [senderId, ...atUser])
      // `??=` keeps an entry that is already looked up, and an empty sender id is not flagged.
      for (const person of people) if (person) rosters[person] ??= true
      const extra = { id, messages: messages.map(({ msgId }) => msgId) }
      logger.info({ message: '消息分组摘要消息数据获取', extra })
      return [[id, { messages }] as const]
    } catch (error) {
      logger.error({ message: '消息分组摘要消息解析异常', extra: { id, error } })
      return []
    }
  })
  return Object.fromEntries(found)
}

/** Its picture, or the first members, who stand in for one. */
function groupAvatar(id: string, rosters: DigestRosters): NonNullable<DigestChat['groupAvatar']> {
  const group = KWIMCache.getGroupManager().get(id)
  // A photo needs no members, so nobody is flagged for it.
  if (group?.photo) return { photo: group.photo }
  const avatars = group?.keys().slice(0, 4) ?? []
  if (!avatars.length) {
    logger.warn({ message: '获取群头像异常', extra: { id } })
    return {}
  }
  for (const member of avatars) rosters[member] ??= true
  return { avatars }
}

/**
 * Takes the name from the caches, not from the entry. Whatever can't be resolved ends at the last
 * line as an empty object.
 */
function resolveChat({ businessId, businessType }: DigestChat, rosters: DigestRosters): DigestChat {
  if (!businessId) return {}
  if (businessType === 'groupchat') {
    const group = KWIMCache.getGroupManager().get(businessId)
    if (group) {
      const avatar = groupAvatar(businessId, rosters)
      return { businessId, businessName: group.name, businessType, groupAvatar: avatar }
    }
    logger.warn({ message: '通过群id未获取到群信息', extra: { businessId } })
  } else if (businessType === 'chat') {
    const roster = KWIMCache.getRosterManager().get(businessId)
    if (roster) return { businessId, businessName: roster.name, businessType }
    logger.warn({ message: '通过人员id未获取到信息', extra: { businessId } })
  }
  return {}
}

/** Names the conversations. An entry that nobody knows comes back empty; nothing for what is no list. */
export const resolveDigestChatList = (chatList: unknown, rosters: DigestRosters): DigestChat[] | undefined =>
  Array.isArray(chatList) ? recordsOf(chatList).map(chat => resolveChat(chat, rosters)) : undefined

/** Looks up who is flagged. Whom nobody knows is left out. */
export function resolveDigestRosters(rosters: DigestRosters): DigestBatchData['rosters'] {
  const remove: string[] = []
  // `Object.entries` is a snapshot, so entries can be replaced and deleted during the loop.
  for (const [id, known] of Object.entries(rosters)) {
    // Entries that are already looked up stay, so the same record can be passed again after more
    // ids were flagged.
    if (known !== true) continue
    const roster = KWIMCache.getRosterManager().get(id)
    if (roster) rosters[id] = { name: roster.name, photo: roster.photo }
    else {
      remove.push(id)
      Reflect.deleteProperty(rosters, id)
    }
  }
  if (remove.length) logger.warn({ message: '消息分组智能摘要未获取到联系人', extra: { remove } })
  // The cast holds because each `true` has by now been replaced or deleted.
  return rosters as DigestBatchData['rosters']
}

function categoryOf(option: DigestOption, rosters: DigestRosters): Partial<DigestBatchData> {
  const { id, name, allSessions, isFirstEnter, isAll } = option
  // A function, because building the list flags group members: without an id and a name it isn't
  // called, and nobody is flagged. The names here are those the option brings, unlike in
  // `resolveChat`.
  const chatList = () =>
    valuesOf(allSessions).map(({ chatId, name: businessName, type }) => ({
      businessId: chatId,
      businessName,
      businessType: type,
      ...(type === 'groupchat' && { groupAvatar: groupAvatar(chatId, rosters) }),
    }))
  return {
    msgGroupInfo: id && name ? { id, name, chatList: chatList() } : {},
    ...(isFirstEnter && { isFirstEnter: true }),
    ...(typeof isAll === 'boolean' && { isAll }),
  }
}

/** The texts and cards of several conversations, with everybody's name, as summaries are made from them. */
export async function fetchDigestBatch({
  sessions,
  msgType,
  option,
}: {
  sessions: DigestSession[] | Record<string, DigestSession>
  /** "today": of the current day. */
  msgType: 'unread' | 'today'
  option?: DigestOption
}): Promise<DigestBatchData> {
  const rosters: DigestRosters = {}
  const asked = valuesOf(sessions)
  const rows = await readRows(asked, msgType === 'unread')
  // Tests for the key, not for messages: a quiet conversation with an empty list has not failed.
  const failed = asked.flatMap(({ chatId }) => (Object.hasOwn(rows, chatId) ? [] : [chatId]))
  // Properties are evaluated from top to bottom. `rosters` must stay last: anyone flagged after it
  // would go out as a bare `true`. A length of 0 spreads to nothing, so `failed` and
  // `groupMessages` are left out when empty.
  return {
    ...(failed.length && { failed }),
    ...(Object.keys(rows).length && { groupMessages: groupMessages(rows, rosters) }),
    ...(option && categoryOf(option, rosters)),
    rosters: resolveDigestRosters(rosters),
  }
}
