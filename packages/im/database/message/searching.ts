import type { DatabaseTools } from '../host'
import { type Outcome, report } from '../outcome'
import type { Statement } from '../statements'
import {
  type GlobalPage,
  type GlobalSearch,
  type MessagePlace,
  SEARCH_PAGE_SIZE,
  type SearchCursor,
  type SearchFilter,
  buildConversationSearchQuery,
  buildGlobalSearchQuery,
  buildGlobalSearchTotalsQuery,
  buildLinkSearchQuery,
  buildSearchEndQuery,
  isPositive,
} from './messageQueries'
import type { StoredMessage } from './records'

type Id = string | number

export interface SearchConditions {
  digests?: readonly { id: Id }[]
  members?: readonly { id: Id }[]
  startTime?: number
  endTime?: number
}

interface SearchEverywhere {
  matchText?: string
  conditions?: SearchConditions
  contentType?: readonly number[]
  secretaryList?: readonly Id[]
}

interface SearchConversation extends SearchFilter {
  oppositeId: Id
  pageSize?: number
}

interface Hits<PageInfo> {
  result: StoredMessage[]
  pageInfo: PageInfo
}

export type GlobalHits = Hits<{ hasMore: boolean } & Required<NextCursor>>
interface NextCursor {
  nextCursorTs: number
  nextCursorId: string
  nextCursorSessionVersion: number
}

export type ConversationHits = Hits<{ hasMore: boolean; nextCursorSessionVersion: number }>

/** Oldest first. `nextSessionVersion` is where the page before it ends. */
export interface SearchPage {
  result: StoredMessage[]
  page: { pageSize: number; hasMore: boolean; nextSessionVersion: number }
}

const readFailure = { message: '搜索本地消息失败' }

export function extractSearchConditions({ digests, members, startTime, endTime }: SearchConditions = {}) {
  const times = startTime && endTime ? { startTime, endTime } : {}
  const ids = (list: readonly { id: Id }[] = []) => list.map(({ id }) => id)
  return { oppositeIds: ids(digests), senderIds: ids(members), ...times }
}

export function searching({ dbClient }: DatabaseTools) {
  const rowsOf = ({ sql, values }: Statement) => dbClient.all<StoredMessage>(sql, values)

  function endOf(scope: Parameters<typeof buildSearchEndQuery>[0]) {
    const { sql, values } = buildSearchEndQuery(scope)
    return dbClient.get<MessagePlace>(sql, values)
  }

  /** Newest first, and on from where the last page ended. */
  async function newestFirst(query: Statement, limit: number): Promise<ConversationHits> {
    const result = await rowsOf(query)
    const nextCursorSessionVersion = result.at(-1)?.sessionVersion ?? 0
    return { result, pageInfo: { hasMore: result.length >= limit, nextCursorSessionVersion } }
  }

  async function oldestFirst(query: Statement, pageSize: number): Promise<SearchPage> {
    const result = (await rowsOf(query)).reverse()
    const nextSessionVersion = result[0]?.sessionVersion ?? 0
    const hasMore = result.length === pageSize && nextSessionVersion > 0
    return { result, page: { pageSize, hasMore, nextSessionVersion } }
  }

  return {
    /**
     * Looks through all conversations, latest messages first. The next cursors go on after the last hit, or with a
     * `scope` after as many messages: other questions need not wait until a rare word was looked for everywhere.
     */
    async globalSearchMessage({
      pageSize,
      scope,
      known,
      cursorTs,
      cursorId,
      cursorSessionVersion,
      success,
      err,
      ...search
    }: SearchEverywhere &
      SearchCursor &
      Pick<GlobalPage, 'known'> & { pageSize?: number; scope?: number } & SearchOutcome<GlobalHits>) {
      if (!search.matchText && !search.conditions) return
      const limit = isPositive(pageSize) ? pageSize : 200
      const cursor = { cursorTs, cursorId, cursorSessionVersion }
      const find = async () => {
        const end = isPositive(scope) ? await endOf({ ...cursor, scope }) : undefined
        const result = await rowsOf(
          buildGlobalSearchQuery({ ...filterOf(search), ...cursor, known, end, limit }),
        )
        const isFull = result.length >= limit
        const last = isFull ? result.at(-1) : (end ?? result.at(-1))
        const pageInfo = {
          hasMore: isFull || Boolean(end),
          nextCursorTs: last?.ts || cursorTs || 0,
          nextCursorId: last?.id || cursorId || '',
          nextCursorSessionVersion: result.at(-1)?.sessionVersion || cursorSessionVersion || 0,
        }
        return { result, pageInfo }
      }
      return report(find, { success, error: err }, readFailure)
    },

    /** How many hits each of these conversations has; those without any are left out. */
    async globalSearchMessageTotals({
      targetOppositeIds,
      success,
      err,
      ...search
    }: SearchEverywhere & { targetOppositeIds?: readonly Id[] } & SearchOutcome<Record<string, number>>) {
      if (!targetOppositeIds?.length) return success?.({})
      const { sql, values } = buildGlobalSearchTotalsQuery({ ...filterOf(search), targetOppositeIds })
      const count = async () => {
        const rows = await dbClient.all<{ oppositeId: string; total: number }>(sql, values)
        return Object.fromEntries(rows.map(({ oppositeId, total }) => [oppositeId, total]))
      }
      return report(count, { success, error: err }, readFailure)
    },

    /** Looks through one conversation, newest first. */
    async searchMessage({
      pageSize,
      success,
      error,
      ...search
    }: SearchConversation & {
      contentType: readonly number[]
      cursorSessionVersion?: number
    } & Outcome<ConversationHits>) {
      if (!search.oppositeId || !search.contentType) return
      const limit = isPositive(pageSize) ? pageSize : SEARCH_PAGE_SIZE
      const query = buildConversationSearchQuery({ ...search, limit })
      return report(() => newestFirst(query, limit), { success, error }, readFailure)
    },

    /** Looks through one conversation, a page at a time towards older messages, each page oldest first. */
    async searchMessagePage({
      pageSize,
      beforeSessionVersion,
      success,
      error,
      ...search
    }: SearchConversation & {
      contentType: readonly number[]
      beforeSessionVersion?: number
    } & Outcome<SearchPage>) {
      if (!search.oppositeId || !search.contentType) return
      const limit = pageLimit(pageSize)
      const query = buildConversationSearchQuery({
        ...search,
        cursorSessionVersion: beforeSessionVersion,
        limit,
      })
      return report(() => oldestFirst(query, limit), { success, error }, readFailure)
    },

    /** Links in one conversation, newest first. */
    async searchLink({
      pageSize,
      success,
      err,
      ...search
    }: SearchConversation & { cursorSessionVersion?: number } & SearchOutcome<ConversationHits>) {
      if (!search.oppositeId) return
      const limit = isPositive(pageSize) ? pageSize : SEARCH_PAGE_SIZE
      const query = buildLinkSearchQuery({ ...search, limit })
      return report(() => newestFirst(query, limit), { success, error: err }, readFailure)
    },

    /** The same, a page at a time towards older messages, each page oldest first. */
    async searchLinkPage({
      pageSize,
      beforeSessionVersion,
      err,
      ...search
    }: SearchConversation & { beforeSessionVersion?: number; err?: (failure: unknown) => void }) {
      const none: SearchPage = { result: [], page: { pageSize: 0, hasMore: false, nextSessionVersion: 0 } }
      if (!search.oppositeId) return none
      const limit = pageLimit(pageSize)
      const query = buildLinkSearchQuery({ ...search, cursorSessionVersion: beforeSessionVersion, limit })
      try {
        return await oldestFirst(query, limit)
      } catch (failure) {
        if (!err) throw failure
        err(failure)
        return none
      }
    },
  }
}

interface SearchOutcome<Result> {
  success?: (result: Result) => void
  err?: (failure: unknown) => void
}

const filterOf = ({ conditions, ...search }: SearchEverywhere): GlobalSearch => ({
  ...search,
  ...extractSearchConditions(conditions),
})

const pageLimit = (pageSize: unknown) => Math.max(Math.trunc(Number(pageSize) || 20), 1)
