import { own } from '#common/json'
import { lang } from '#common/language'
import type { CategoryHits } from '../types'

type Document = CategoryHits['documents']

const origins: Record<string, string> = { 1: '企业文档', 2: '团队文档', 3: '我的文档', 4: '项目文档' }

/** Where a document lies, from the top. */
export function navigationText({ dataFrom, navigationList }: Document): string {
  const origin = own(origins, dataFrom)
  return (origin ? `${lang(origin)}/` : '') + (navigationList ?? []).map(({ title }) => title).join('/')
}

/** An empty mark says so too; a missing one does not. */
export const isDeleted = ({ deleteFlag }: Document): boolean =>
  Number(deleteFlag) === 1 || deleteFlag === null
