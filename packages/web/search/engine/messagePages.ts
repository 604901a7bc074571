import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import type { SearchCursor } from '#im/database/message/messageQueries'
import type { ConversationHits, GlobalHits } from '#im/database/message/searching'
import { searchedKinds } from '#web/shared/search/searchedKinds'
import type { MessageHit, MessageHitGroup, SearchCondition, SearchHost } from '../types'
import { mergeMessageHits, normalizeGlobalSearchMessageRows } from './messageHits'

const rawPageSize = 200
const chatPageSize = 100
/** So many messages are looked through in one go. A chat that opens meanwhile waits for no more. */
const scope = 50_000

export interface MessageQuery {
  matchText: string
  conditions?: SearchCondition
  contentType: readonly number[]
  secretaryList: readonly string[]
}

/** Nothing when there is neither a keyword nor a condition. */
export function queryOf({ keyword, pickMsgCondition: conditions }: SearchHost): MessageQuery | undefined {
  const { digests, members, startTime, endTime } = conditions ?? {}
  if (!keyword && !digests?.length && !members?.length && !startTime && !endTime) return
  const { secretaryList } = KWIMCache.getDigestManager()
  return { matchText: keyword, conditions, contentType: searchedKinds(keyword), secretaryList }
}

type Ending<Result> = (success: (result: Result) => void, error: (failure: unknown) => void) => unknown
const answerOf = <Result>(ask: Ending<Result>) =>
  new Promise<Result>((success, error) => void ask(success, error))

/** A list of hits that goes on as long as the database has more. */
export interface Pages<Hit> {
  hits: readonly Hit[]
  hasMore: boolean
  isReading: boolean
  /** Reads a part. It may bring nothing. */
  read(): Promise<void>
}

/** The conversations in which something was found, those with the newest hits first. */
export function readEverywhere(query: MessageQuery): Pages<MessageHitGroup> {
  let cursor: SearchCursor = {}
  return {
    hits: [],
    hasMore: true,
    isReading: false,
    async read() {
      const known = this.hits.map(({ key }) => key)
      const search = { ...query, ...cursor, known, pageSize: rawPageSize, scope }
      const { result, pageInfo } = await answerOf<GlobalHits>((success, err) =>
        DBManager.message.globalSearchMessage({ ...search, success, err }),
      )
      cursor = {
        cursorTs: pageInfo.nextCursorTs,
        cursorId: pageInfo.nextCursorId,
        cursorSessionVersion: pageInfo.nextCursorSessionVersion,
      }
      this.hasMore = pageInfo.hasMore
      this.hits = mergeMessageHits(this.hits, normalizeGlobalSearchMessageRows(result))
    },
  }
}

/** The hits of one conversation, the newest first. */
export function readConversation(query: MessageQuery, oppositeId: string): Pages<MessageHit> {
  const { matchText, contentType, conditions = {} } = query
  const { members = [], startTime, endTime } = conditions
  const senderIds = members.map(({ id }) => id)
  const search = { oppositeId, matchText, contentType, senderIds, startTime, endTime, pageSize: chatPageSize }
  let cursorSessionVersion = 0
  return {
    hits: [],
    hasMore: true,
    isReading: false,
    async read() {
      const { result, pageInfo } = await answerOf<ConversationHits>((success, error) =>
        DBManager.message.searchMessage({ ...search, cursorSessionVersion, success, error }),
      )
      cursorSessionVersion = pageInfo.nextCursorSessionVersion || cursorSessionVersion
      this.hasMore = pageInfo.hasMore
      const known = new Set(this.hits.map(({ id }) => id))
      const rows = normalizeGlobalSearchMessageRows(result).filter(({ id }) => !known.has(id))
      this.hits = [...this.hits, ...rows]
    },
  }
}

/** How many hits each of these conversations has. Rejects when they cannot be counted. */
export const getGlobalMessageTotals = (query: MessageQuery, targetOppositeIds: readonly string[]) =>
  answerOf<Record<string, number>>((success, err) =>
    DBManager.message.globalSearchMessageTotals({ ...query, targetOppositeIds, success, err }),
  )
