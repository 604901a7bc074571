import { logger } from '#common/logger'
import { type Callbacks, type ChatType, type MessageRow, ask } from '#im/client'
import type { StoredMessage } from '#im/database'
import { KWIMCache } from '../../cache'
import { addressOf } from '../addressOf'
import type { MessageHistory, RowsByConversation } from '../records'
import { storedRows } from './storedRows'

interface Wanted {
  chatId: string
  type: ChatType
  startVersion?: number
  endVersion?: number
}

type Query = { list: Wanted[]; readedVersions: Record<string, number> } & Callbacks<
  Record<string, MessageRow[]>
>

const conversation = (id: string) => KWIMCache.getDigestManager().getConversation(id)

/** The rows of a range in the order of time; nothing unless all of them are stored. */
async function storedRange(
  id: string,
  startVersion = 0,
  endVersion = 0,
): Promise<StoredMessage[] | undefined> {
  const size = endVersion - startVersion
  const rows = await storedRows({ id, startVersion, endVersion, size }).catch(() => [])
  return rows.length === size ? rows.reverse() : undefined
}

function readedVersionOf(chatId: string): number {
  const readedVersion = conversation(chatId)?.readedVersion ?? 0
  if (!readedVersion) {
    logger.warn({ message: '获取摘要已读消息版本号异常, list[i].chatId', extra: { chatId } })
  }
  return readedVersion
}

/** One request for all conversations: each gets its rows, also when there are none. When it fails, they are left out. */
async function fetchRows(
  wanted: Wanted[],
  fetch: (query: Query) => void,
  failure: string,
): Promise<Record<string, MessageRow[]>> {
  if (!wanted.length) return {}
  const none = Object.fromEntries(wanted.map(({ chatId }) => [chatId, []]))
  const list = wanted.map(item => ({ ...item, chatId: addressOf(item.chatId, item.type) }))
  const versions = wanted.map(({ chatId }, position) => [list[position]!.chatId, readedVersionOf(chatId)])
  const readedVersions = Object.fromEntries(versions) as Record<string, number>
  try {
    return { ...none, ...(await ask(fetch, { list, readedVersions })) }
  } catch (err) {
    logger.error({ message: failure, extra: { err, list } })
    return {}
  }
}

/** The rows that `find` has, by conversation, and what is missing. */
async function split<Item extends Wanted>(
  list: readonly Item[],
  find: (item: Item) => Promise<StoredMessage[] | undefined>,
): Promise<[RowsByConversation, Item[]]> {
  const found = await Promise.all(list.map(find))
  const stored = list.flatMap(({ chatId }, position) => {
    const rows = found[position]
    return rows ? [[chatId, rows] as const] : []
  })
  return [Object.fromEntries(stored), list.filter((_, position) => !found[position])]
}

/** Today's messages, if they are stored: there are none, or no newer one than when the service was asked last. */
async function storedToday({ chatId }: Wanted): Promise<StoredMessage[] | undefined> {
  const { message, lastSerMsgTime, lastReqSize } = conversation(chatId) ?? {}
  if (!message) return
  const { dateline, sessionVersion } = message
  if (dateline < new Date(KWIMCache.clock.now()).setHours(0, 0, 0, 0)) return []
  if (!lastReqSize || lastSerMsgTime !== dateline) return
  return storedRange(chatId, Math.max(sessionVersion - lastReqSize, 0), sessionVersion)
}

/** The rows of several conversations at once. */
export const batches = (): Pick<MessageHistory, 'getMsgByBatch' | 'getTodayByBatch'> => ({
  async getMsgByBatch({ list, success, error }) {
    if (!list.length) return error?.()
    const ranges = list.map(item => ({ ...item, startVersion: Math.max(item.startVersion, 0) }))
    const [stored, missing] = await split(ranges, ({ chatId, startVersion, endVersion }) =>
      storedRange(chatId, startVersion, endVersion),
    )
    const fetched = await fetchRows(
      missing,
      KWIMCache.chat.getRemoteMsgByBatch,
      '获取消息列表异常: getRemoteMsgByBatch err:',
    )
    success?.({ ...stored, ...fetched })
  },

  async getTodayByBatch({ list, success, error }) {
    if (!list.length) return error?.()
    const known = list.filter(({ chatId }) => conversation(chatId))
    const [stored, missing] = await split(known, storedToday)
    const fetched = await fetchRows(
      missing.map(({ chatId, type }) => ({ chatId, type })),
      KWIMCache.chat.getRemoteTodayMsgByBatch,
      '获取今日消息列表异常: getRemoteTodayMsgByBatch err:',
    )
    for (const [id, rows] of Object.entries(fetched)) {
      const entry = conversation(id)
      const last = { lastReqSize: rows.length, lastSerMsgTime: Number(rows.at(-1)?.dateline) }
      if (entry && rows.length) Object.assign(entry, last)
    }
    success?.({ ...stored, ...fetched })
  },
})
