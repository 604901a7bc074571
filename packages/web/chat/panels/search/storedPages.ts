import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { DBManager } from '#im/database'
import type { SearchPage } from '#im/database/message/searching'
import { searchedKinds } from '#web/shared/search/searchedKinds'

interface PageQuery {
  oppositeId: string
  matchText: string
  senderIds: readonly string[]
  startTime?: number
  endTime?: number
  beforeSessionVersion: number
  pageSize: number
}

/** Reads a page of a chat's stored messages. Rejects when that fails. */
export type ReadPage = (query: PageQuery) => Promise<SearchPage>

const readKinds = (query: PageQuery, contentType: readonly number[]) =>
  new Promise<SearchPage>(
    (success, error) => void DBManager.message.searchMessagePage({ ...query, contentType, success, error }),
  )

export const readMessages: ReadPage = query => readKinds(query, searchedKinds(query.matchText))
export const readFiles: ReadPage = query => readKinds(query, [MESSAGE_CONTENT_TYPE.FILE])
/** With conditions, texts and cards without a link are among them. */
export const readLinks: ReadPage = query => DBManager.message.searchLinkPage(query)
