import { lang } from '#common/language'
import type { CategoryNode } from '../types'

/** The values of the entries that stand for everything. */
export const allFirst = 'all_first'
export const allSecond = 'all_first_1'

const all = (value: string, pcid: string | number, type: string, selected: boolean, count: number) => ({
  name: lang('全部'),
  showName: lang('全部'),
  value,
  pcid,
  cid: '',
  cids: [],
  type,
  selected,
  count,
})

/** What heads every strip of categories: everything, and below it everything once more with its count. */
export const TodoAllCategoryFactory = {
  allFist: ({ cate1st = allFirst }: { cate1st?: string } = {}): CategoryNode =>
    all(allFirst, 0, 'first', cate1st === allFirst, 0),
  allSecond: ({
    cate2end = allSecond,
    count = 0,
  }: { cate2end?: string; count?: number } = {}): CategoryNode =>
    all(allSecond, allFirst, 'first_1', cate2end === allSecond, count),
}

/** Where their menu begins: it and the one beside it end below the button that opens them. */
export const allCategoriesLeft = ({ currentTarget }: MouseEvent, width = 240): number =>
  Math.max(0, (currentTarget as HTMLElement).offsetLeft - width)
