import { errorText } from '#constant/errorText'
import { isRecord, recordsIn } from '#common/json'
import type { ChangedCards } from '../changedCards'
import { CHAT_TYPE, type ChatType, MESSAGE_CONTENT_TYPE } from '../constants'
import { imService } from '../requests/imService'
import { operation, tellWholeError } from '../requests/operation'
import type { KWIMChat, MessageRow, ParsedMessage, ParseMessageBody, WireMessage } from '../types'
import { historyItems, versionOf } from './historyItems'
import type { ReadFigures } from './readStatistics'

/** Versions above `startVersion` up to `endVersion`; -1 is the newest. Of those, newest first, some are skipped. */
interface Window {
  startVersion?: number
  endVersion?: number
  start?: number
  size?: number
}

export interface History {
  /** Nothing where a message could not be read. */
  list: (ParsedMessage | undefined)[]
  [field: string]: unknown
}

interface HistoryQuery extends Window {
  id: string
  type?: ChatType
  /** Single chats: only messages of this kind. */
  contentType?: number
  /** How far the user has read. */
  readedVersion?: number
  /** Leaves stored messages as they are, but for their kind and searchable text. */
  updateMode?: boolean
  needStatRead?: boolean
  /** Gets the read figures of a group's messages. */
  statRead?: (figures: ReadFigures[]) => void
  /** Gets the messages, and as they came. */
  success?: (history: History, items: WireMessage[]) => void
  /** The messages are stored. */
  saveFinish?: (history: History) => void
  saveFailed?: () => void
  error?: (reason?: unknown) => void
}

interface BatchQuery {
  /** Conversations, by their addresses. */
  list: { chatId: string; type?: ChatType; startVersion?: number; endVersion?: number }[]
  readedVersions?: Record<string, number>
}

export type ChangedMessages = Record<string, ((ParsedMessage & { read: 0 | 1 }) | undefined)[]>

interface ChangesQuery {
  list: { chatId: string; packetIds: string[]; msgType?: unknown; unread?: number }[]
  /** 1: for urgent messages. Then the newest of their versions is told, too. */
  type?: number
  /** How far the user has read, by the addresses of the conversations; without it all of them. */
  readedVersions?: Record<string, number | undefined>
  success?: (messages: ChangedMessages, versions?: Record<string, number>) => void
  error?: (reason?: unknown) => void
}

type Items = Record<string, WireMessage[] | null>

const contentTypes: (number | undefined)[] = Object.values(MESSAGE_CONTENT_TYPE)

const kinds: Record<ChatType, string> = {
  [CHAT_TYPE.CHAT]: 'user',
  [CHAT_TYPE.GROUP_CHAT]: 'groupchat',
  [CHAT_TYPE.PUB_ACCOUNT]: 'pubaccount',
}

/** A gateway may answer with a page of its own. */
function recordOf<Reply>(reply: Reply): Reply {
  if (!isRecord(reply)) throw new Error('返回内容异常')
  return reply
}

/** Messages by the addresses of their conversations. */
const conversationsIn = (reply: Items) =>
  Object.entries(recordOf(reply)).map(([address, items]) => [address, recordsIn(items)] as const)

/** The versions whose read figures belong to a page of history. */
function figuresWindow(
  { startVersion = 0, endVersion = -1, start = 0, size = 100 }: Window,
  items: WireMessage[],
) {
  if (startVersion === 0 && endVersion === -1 && items.length) {
    const versions = items.map(versionOf)
    return [Math.min(...versions) - 1, Math.max(...versions)] as const
  }
  return [startVersion + start, Math.min(endVersion, startVersion + start + size)] as const
}

interface Tools {
  parseMessageBody: ParseMessageBody
  loadReadFigures: (group: string, startVersion: number, endVersion: number) => Promise<ReadFigures[]>
  cards: ChangedCards
}

/** Messages that the server keeps. Whatever is fetched is stored in the local table, too. */
export function messageHistory(chat: KWIMChat, { parseMessageBody, loadReadFigures, cards }: Tools) {
  const { http, im, own, withToken } = imService(chat)
  const { logger, insertMessage, insertOrUpdateMsg } = chat.surroundings
  const jidUtil = chat.getJIDUtil()
  const { parse, take } = historyItems(chat, parseMessageBody)

  /** What an answer brings is stored, and by then the table may be that of another user. */
  async function forAsker<Reply>(reply: Promise<Reply>) {
    const asker = chat.getUserID()
    const answer = await cards.during(reply)
    if (chat.getUserID() !== asker) throw new Error('the user has signed out')
    return answer
  }

  async function load(query: HistoryQuery): Promise<[History, WireMessage[]]> {
    const { id, type = CHAT_TYPE.CHAT, contentType, startVersion = 0, endVersion = -1 } = query
    const start = Number(query.start) || 0
    const size = Number(query.size) || 100
    const kind = type === CHAT_TYPE.CHAT && contentTypes.includes(contentType) ? contentType : undefined
    const url = own`msghistory/${kinds[type]}/${id}/version/${startVersion}/${endVersion}`
    const [answer, renew] = await forAsker(
      http.get<{ list?: WireMessage[] }>(url, withToken({ start, size, contentType: kind })),
    )
    const reply = recordOf(answer)
    const items = recordsIn(reply.list).map(renew)
    const { readedVersion = 0, updateMode } = query
    const { messages, saved } = take(
      items,
      { id, type },
      version => version <= readedVersion,
      updateMode ? insertOrUpdateMsg : insertMessage,
    )
    const history: History = { ...reply, list: messages }
    void saved.then(isSaved => (isSaved ? query.saveFinish?.(history) : query.saveFailed?.()))
    if (type === CHAT_TYPE.GROUP_CHAT && query.needStatRead !== false) {
      const window = figuresWindow({ startVersion, endVersion, start, size }, items)
      loadReadFigures(id, ...window).then(query.statRead, (err: unknown) =>
        logger.error({ message: '获取消息已读统计失败', extra: { err } }),
      )
    }
    return [history, items]
  }

  /** Several conversations in one request. The result has their rows by id, the oldest first. */
  const batch = (kind: 'unread' | 'today') =>
    operation(async ({ list, readedVersions = {} }: BatchQuery) => {
      const url = own`msghistory/batch/chat/${kind}`
      const [reply, renew] = await forAsker(http.post<Items>(url, { list }, withToken()))
      const conversations = conversationsIn(reply).map(([address, items]) => {
        const id = jidUtil.getID(address) ?? ''
        const type = jidUtil.getChatTypeByJid(address)
        const storedType = list.find(({ chatId }) => chatId === address)?.type ?? ''
        const readVersion = readedVersions[address] ?? 0
        const { rows } = take(items.map(renew), { id, type, storedType }, version => version <= readVersion)
        return [id, rows.sort((one, other) => Number(one.dateline) - Number(other.dateline))]
      })
      return Object.fromEntries(conversations) as Record<string, MessageRow[]>
    })

  async function loadChanges({ list, type, readedVersions = {} }: ChangesQuery) {
    const query = { params: { userid: chat.getUserID() } }
    const [reply, renew] = await forAsker(http.post<Items>(im`msghistory/query/packetId`, { list }, query))
    const messages: ChangedMessages = {}
    const versions: Record<string, number> = {}
    const read = new Set(list.filter(({ unread }) => unread === 0).map(({ chatId }) => chatId))
    for (const [address, items] of conversationsIn(reply)) {
      const conversation = { id: jidUtil.getID(address) ?? '', type: jidUtil.getChatTypeByJid(address) }
      const readVersion = readedVersions[address] ?? Infinity
      const taken = take(items.map(renew), conversation, version => version <= readVersion)
      messages[address] = taken.messages.map(
        message => message && { ...message, read: (message.sessionVersion ?? 0) <= readVersion ? 1 : 0 },
      )
      versions[address] = read.has(address) ? 0 : Math.max(0, ...items.map(versionOf))
      await taken.saved
    }
    return [messages, type === 1 ? versions : undefined] as const
  }

  return {
    getHistoryMessage(query: HistoryQuery): void {
      void load(query)
        .then(result => query.success?.(...result))
        .catch((err: unknown) => {
          logger.error({ message: '获取历史消息失败', extra: { err } })
          query.error?.(err)
        })
    },
    getRemoteMsgByBatch: batch('unread'),
    getRemoteTodayMsgByBatch: batch('today'),
    /** Fetches messages again that have changed. */
    getUpdateMessages(query: ChangesQuery): void {
      void loadChanges(query)
        .then(result => query.success?.(...result))
        .catch((reason: unknown) => query.error?.(errorText(reason)))
    },
    /** Messages that were forwarded together. `realUser` is who may see them. They are not stored. */
    getMessageByIdsFromServer: operation(async (query: { packetIds: string[]; realUser?: string }) => {
      const { packetIds, realUser } = query
      const url = im`msghistory/${chat.getUserID()}/query/combine/packetId`
      const answer = await http
        .post<{ list?: WireMessage[] }>(url, { packetIds, realUser })
        .catch(tellWholeError)
      const reply = recordOf(answer)
      return (reply.list ?? []).map(item => {
        const { isLargeText, largeTextUrl } = parse(item) ?? {}
        return isLargeText === undefined ? item : { ...item, isLargeText, largeTextUrl }
      })
    }),
    /** Which messages of groups are for some members alone. */
    getGroupMsgVisibles: operation(({ list }: { list: object[] }) =>
      http.post<Record<string, { packetId: string; sessionVersion: number; visibles: string[] }[]>>(
        own`msghistory/visibles/groupchat`,
        { list },
      ),
    ),
  }
}
