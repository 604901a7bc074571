import { isError, serviceApi } from '#http'
import type { FoundDocument } from '#http/globalsearch'
import type { SearchCategory } from '../types'
import { pageSize } from './categories'
import { showHits } from './fills'

/** So many come whole with the search. */
const whole = 20
const completed = new WeakSet<FoundDocument>()

/** Asks for what is missing of the documents that come next. A list that has changed meanwhile takes what fits it. */
export async function searchFileDetails(category: SearchCategory<'documents'>): Promise<unknown> {
  const next = category.totalData
    .slice(whole, category.allCount + pageSize)
    .filter(document => !completed.has(document))
  if (!next.length) return
  const reply = await serviceApi.globalsearch.searchFileDetails({ fidList: next.map(({ fid }) => fid) })
  if (isError(reply)) return reply
  const details = new Map(reply.list?.map(document => [document.fid, document]))
  category.totalData = category.totalData.map(document => {
    const detail = details.get(document.fid)
    if (!detail) return document
    const merged = { ...document, ...detail }
    completed.add(merged)
    return merged
  })
  showHits(category)
}
