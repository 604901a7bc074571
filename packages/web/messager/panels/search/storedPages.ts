import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { DBManager } from '#im/database'
import type { SearchPage } from '#im/database/message/searching'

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

const { TEXT, FILE, MERGEFORWARD, SHAREFILE, UNIVERSAL, LOCATION, IMAGE, SMALLVIDEO, AUDO } =
  MESSAGE_CONTENT_TYPE
const withWords = [TEXT, FILE, MERGEFORWARD, SHAREFILE, UNIVERSAL, LOCATION]
const allKinds = [...withWords, IMAGE, SMALLVIDEO, AUDO]

const readKinds = (query: PageQuery, contentType: readonly number[]) =>
  new Promise<SearchPage>(
    (success, error) => void DBManager.message.searchMessagePage({ ...query, contentType, success, error }),
  )

export const readMessages: ReadPage = query => readKinds(query, query.matchText ? withWords : allKinds)
export const readFiles: ReadPage = query => readKinds(query, [FILE])
/** With conditions, texts and cards without a link are among them. */
export const readLinks: ReadPage = query => DBManager.message.searchLinkPage(query)
