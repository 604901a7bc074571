import { ASSISTANTS } from '#common/ids'
import type { BindValue } from '#constant/channels/database'
import { type Statement, allOf, bindList, contains, isOneOf } from '../statements'

/** Where the running number of stored messages is kept. */
export const MESSAGE_COUNT_KEY = 'newMessageTotalCount'
export const SEARCH_PAGE_SIZE = 100

const globalPageSize = 200
const windowSize = 10
const rowCap = 520_000
const cleanupTarget = 480_000
const largestBatch = 3000

type Id = string | number

export const isWhole = (value: unknown): value is number => Number.isInteger(value)
export const isPositive = (value: unknown): value is number => isWhole(value) && value > 0

const statement = (sql: string, ...parts: Statement['values'][]): Statement => ({
  sql,
  values: Object.assign({}, ...parts),
})

const condition = (sql: string, values: Record<string, BindValue>): Statement => ({ sql, values })

const ofConversation = (oppositeId: Id | undefined) =>
  condition('m.oppositeId = @oppositeId', { oppositeId: oppositeId ?? null })

// Pages of a conversation. All return the newest messages first.

/** Every message with its delete mark. */
const marked = 'SELECT m.*, d.deleteMsg FROM newMessage m LEFT JOIN messageDelete d ON d.id = m.id'
/** The messages that the user has not deleted here, once `notDeleted` is among the conditions. */
const kept = 'newMessage m LEFT JOIN messageDelete d ON d.id = m.id'
const notDeleted = 'd.id IS NULL'

function conversationPage(oppositeId: Id, size: number, versions: Statement | false) {
  const where = allOf([ofConversation(oppositeId), versions])
  return statement(`${marked} WHERE ${where.sql} ORDER BY m.sessionVersion DESC LIMIT @size`, where.values, {
    size,
  })
}

/** The versions above `startVersion` up to `endVersion`; without two whole numbers, the newest messages. */
export function buildMessageWindowQuery({
  oppositeId,
  startVersion = null,
  endVersion = null,
  size = windowSize,
}: {
  oppositeId: Id
  startVersion?: number | null
  endVersion?: number | null
  size?: number
}) {
  const isRange = isWhole(startVersion) && isPositive(endVersion)
  const range = { startVersion, endVersion }
  const versions = 'm.sessionVersion > @startVersion AND m.sessionVersion <= @endVersion'
  return conversationPage(oppositeId, size, isRange && condition(versions, range))
}

/** The messages before a version, or up to it; without a version, the newest ones. */
export function buildAnchorWindowQuery({
  oppositeId,
  anchorVersion,
  size = windowSize,
  includeAnchor = false,
}: {
  oppositeId: Id
  anchorVersion?: number
  size?: number
  includeAnchor?: boolean
}) {
  const before = `m.sessionVersion ${includeAnchor ? '<=' : '<'} @anchorVersion`
  return conversationPage(oppositeId, size, isPositive(anchorVersion) && condition(before, { anchorVersion }))
}

/** The version of the last message that was there at a time. */
export const buildVersionAtTimeQuery = ({ oppositeId, ts }: { oppositeId: Id; ts: number }) =>
  statement(
    'SELECT sessionVersion FROM newMessage WHERE oppositeId = @oppositeId AND ts <= @ts ORDER BY sessionVersion DESC LIMIT 1',
    { oppositeId, ts },
  )

export function buildLastMessageQuery({
  oppositeId,
  visibleOnly = false,
  includeDeleteJoin = true,
}: {
  oppositeId: Id
  visibleOnly?: boolean
  includeDeleteJoin?: boolean
}) {
  const where = allOf([
    ofConversation(oppositeId),
    visibleOnly && "m.isVisible IN ('2', '')",
    includeDeleteJoin && notDeleted,
  ])
  const rows = includeDeleteJoin ? marked : 'SELECT m.* FROM newMessage m'
  return statement(`${rows} WHERE ${where.sql} ORDER BY m.sessionVersion DESC LIMIT 1`, where.values)
}

// The row cap

export const buildOldestIdsQuery = (count = largestBatch) =>
  statement('SELECT id FROM newMessage ORDER BY ts LIMIT @count', { count })

/** The ids are one value: binding thousands by name takes longer than deleting their rows. */
export const buildDeleteByIdsStatement = (ids: readonly Id[] = []) =>
  statement('DELETE FROM newMessage WHERE id IN (SELECT value FROM json_each(@ids))', {
    ids: JSON.stringify(ids.map(String)),
  })

export const isOverMessageCap = (count: unknown, cap = rowCap) => Number(count) > cap

export const cleanupBatchSize = (count: number, target = cleanupTarget, largest = largestBatch) =>
  Math.max(Math.min(count - target, largest), 0)

// Searches

export interface SearchFilter {
  matchText?: string
  senderIds?: readonly Id[]
  startTime?: number
  endTime?: number
}

/** The conditions that a search in a conversation was given. */
export const buildConversationSearchFilter = ({
  matchText,
  senderIds = [],
  startTime,
  endTime,
}: SearchFilter): Statement[] =>
  [
    matchText && contains('m.matchText', 'matchText', matchText),
    senderIds.length && isOneOf('m.sender', 'sender', senderIds),
    startTime && endTime && condition('m.ts BETWEEN @startTime AND @endTime', { startTime, endTime }),
  ].filter(given => typeof given === 'object')

export interface ConversationSearch extends SearchFilter {
  oppositeId: Id
  cursorSessionVersion?: number
  limit?: number
}

function conversationSearch(
  { oppositeId, cursorSessionVersion, limit }: ConversationSearch,
  conditions: readonly (Statement | string)[],
) {
  const where = allOf([
    ofConversation(oppositeId),
    ...conditions,
    isPositive(cursorSessionVersion) &&
      condition('m.sessionVersion < @cursorSessionVersion', { cursorSessionVersion }),
    notDeleted,
  ])
  const sql = `SELECT m.* FROM ${kept} WHERE ${where.sql} ORDER BY m.sessionVersion DESC LIMIT @limit`
  return statement(sql, where.values, { limit: isPositive(limit) ? limit : SEARCH_PAGE_SIZE })
}

export const buildConversationSearchQuery = ({
  contentType = [],
  ...search
}: ConversationSearch & { contentType?: readonly number[] }) =>
  conversationSearch(search, [
    isOneOf('m.contentType', 'contentType', contentType),
    ...buildConversationSearchFilter(search),
  ])

const holdsLink = "(instr(m.content, 'shareMessage') OR regexp(m.matchText) = 1)"

/** Texts and cards. Without any filter only those with a link: a filtered page is sifted by whoever shows it. */
export function buildLinkSearchQuery(search: ConversationSearch) {
  const filter = buildConversationSearchFilter(search)
  return conversationSearch(search, ['m.contentType IN (2, 18)', ...(filter.length ? filter : [holdsLink])])
}

export interface GlobalSearch extends SearchFilter {
  oppositeIds?: readonly Id[]
  contentType?: readonly number[]
  /** The assistants whose conversations the user sees. */
  secretaryList?: readonly Id[]
}

export const buildGlobalSearchConditions = ({
  matchText,
  oppositeIds = [],
  secretaryList = [],
  senderIds = [],
  startTime,
  endTime,
  contentType = [],
}: GlobalSearch): Statement[] => {
  const shown = bindList('secretary', secretaryList)
  return [
    matchText && contains('m.matchText', 'matchText', matchText),
    oppositeIds.length && isOneOf('m.oppositeId', 'oppositeId', oppositeIds),
    senderIds.length && isOneOf('m.sender', 'sender', senderIds),
    startTime && endTime && condition('m.dateline BETWEEN @startTime AND @endTime', { startTime, endTime }),
    contentType.length && isOneOf('m.contentType', 'contentType', contentType),
    condition("ifnull(m.isVisible, '') <> '1'", {}),
    condition(
      `NOT (m.oppositeId GLOB '${ASSISTANTS}' AND m.type = 'pubaccount' AND m.oppositeId NOT IN (${shown.sql}))`,
      shown.values,
    ),
    condition(notDeleted, {}),
  ].filter(given => typeof given === 'object')
}

export interface SearchCursor {
  cursorTs?: number
  cursorId?: string
  cursorSessionVersion?: number
}

function after({ cursorTs, cursorId, cursorSessionVersion }: SearchCursor) {
  if (isPositive(cursorTs) && cursorId)
    return condition('(m.ts, m.id) < (@cursorTs, @cursorId)', { cursorTs, cursorId })
  return (
    isPositive(cursorSessionVersion) &&
    condition('m.sessionVersion < @cursorSessionVersion', { cursorSessionVersion })
  )
}

/** Read along one of these, a page is found without sorting every hit. */
function searchIndex({ matchText, oppositeIds }: GlobalSearch) {
  if (oppositeIds?.length === 1) return 'idx_newMessage_opposite_ts'
  return matchText ? 'idx_newMessage_search' : 'idx_newMessage_ts_id'
}

export interface GlobalPage extends SearchCursor {
  /** Conversations whose hits are wanted no more. */
  known?: readonly Id[]
  /** Where to stop looking, even before the page is full. */
  end?: MessagePlace
}

export interface MessagePlace {
  ts: number
  id: string
}

/** The last of the next `scope` messages after the cursor, whether they fit the search or not. */
export function buildSearchEndQuery({ scope, ...cursor }: SearchCursor & { scope: number }) {
  const where = allOf([after(cursor)])
  return statement(
    `SELECT m.ts, m.id FROM newMessage m INDEXED BY idx_newMessage_ts_id WHERE ${where.sql}
    ORDER BY m.ts DESC, m.id DESC LIMIT 1 OFFSET @skipped`,
    where.values,
    { skipped: scope - 1 },
  )
}

export function buildGlobalSearchQuery({
  limit,
  known = [],
  end,
  ...search
}: GlobalSearch & GlobalPage & { limit?: number }) {
  const where = allOf([
    ...buildGlobalSearchConditions(search),
    known.length > 0 &&
      condition('m.oppositeId NOT IN (SELECT value FROM json_each(@known))', {
        known: JSON.stringify(known.map(String)),
      }),
    end && condition('(m.ts, m.id) >= (@endTs, @endId)', { endTs: end.ts, endId: end.id }),
    after(search),
  ])
  const sql = `SELECT m.* FROM newMessage m INDEXED BY ${searchIndex(search)}
    LEFT JOIN messageDelete d ON d.id = m.id WHERE ${where.sql} ORDER BY m.ts DESC, m.id DESC LIMIT @limit`
  return statement(sql, where.values, { limit: isPositive(limit) ? limit : globalPageSize })
}

/** How many hits each conversation has. */
export function buildGlobalSearchTotalsQuery({
  targetOppositeIds = [],
  ...search
}: GlobalSearch & { targetOppositeIds?: readonly Id[] }) {
  const where = allOf([
    ...buildGlobalSearchConditions(search),
    targetOppositeIds.length > 0 && isOneOf('m.oppositeId', 'target', targetOppositeIds),
  ])
  return statement(
    `SELECT m.oppositeId, count(*) AS total FROM ${kept} WHERE ${where.sql} GROUP BY m.oppositeId`,
    where.values,
  )
}
