/*
 * Builds the two-level category tree of a notice account from database rows, and keeps the unread
 * counts behind it up to date. Rows sharing code and source are merged into one node whose cids
 * name all of them, and a parent's count and allCids are summed up from its children. The nodes
 * are made anew on each call, so an earlier choice has to be marked again with chosenIn.
 */
import type { StoredNotificationCategory } from '#im/database'
import { DBManager } from '#im/database'
import { KWIMCache } from '#im/cache'
import { readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { TodoAllCategoryFactory, allFirst, allSecond } from '../centre/strip/allCategories'
import type { CategoryNode } from '../centre/types'
import type { Account, ReadType } from './filters'

type Row = Pick<
  StoredNotificationCategory,
  'id' | 'cid' | 'pcid' | 'code' | 'source' | 'i18n' | 'defName' | 'totalCount'
>

/**
 * The text in the user's language wins, then the default name, then an empty text.
 */
const nameOf = ({ i18n, defName }: Row) =>
  textOf(readFields(i18n)[vuexBridge.getLanguage().alias ?? 'zh_CN']) || defName || ''

/** Rows with the same code and source are one category. */
async function nodeOf(row: Row, room: Account, pcids?: string[]): Promise<CategoryNode> {
  const { code, source } = row
  // For a child, pcids narrows the search to rows below the merged parent; without it the node
  // counts as first level and gets pcid 0.
  const behind = await DBManager.notify.getCateByCodeSource({ code, source, room, pcids })
  const cids = behind.map(({ cid }) => cid)
  const name = nameOf(row)
  return {
    name,
    showName: name,
    value: row.id,
    cid: row.cid,
    pcid: pcids ? row.pcid : 0,
    cids,
    allCids: cids,
    type: '',
    count: behind.reduce((sum, { totalCount }) => sum + (totalCount ?? 0), 0),
    selected: false,
  }
}

async function withChildren(row: Row, room: Account, isCounted: boolean): Promise<CategoryNode> {
  const parent = await nodeOf(row, room)
  // Children are looked up below every merged parent row, not just below the row at hand.
  const below = await DBManager.notify.getCateSecond({ pcid: parent.cids, room })
  const children = await Promise.all(below.map(child => nodeOf(child, room, parent.cids)))
  // A parent with 1 of its own and a child with 2 shows 3.
  const count = children.reduce((sum, child) => sum + child.count, parent.count)
  const allCids = [...parent.cids, ...children.flatMap(({ cids }) => cids)]
  const whole: CategoryNode = {
    ...parent,
    name: lang('全部'),
    showName: parent.name,
    value: `${parent.cid}all`,
    pcid: parent.cid,
    type: 'cateAll',
    count,
    allCids,
  }
  // For unread notices entries with a count of 0 drop out, the "cateAll" entry included; if none
  // remains, the node gets no children at all.
  const shown = [whole, ...children].filter(child => !isCounted || child.count)
  return { ...parent, count, allCids, ...(shown.length && { children: shown }) }
}

/** Counts a notification that was read, or is unread again. Some are counted below the category that they name. */
export async function countNotice(catid: string, type: 'plus' | 'minus'): Promise<void> {
  const counted = (await DBManager.notify.getCateByCid(catid)).filter(({ totalCount }) => totalCount)
  // The named category is taken if it still has a count, else the last counted row found for it.
  // With 1 on "schedule" and 2 on "invitation" below it, three reads naming "schedule" take 1 from
  // the first and then 2 from the second.
  const cid = counted.some(row => row.cid === catid) ? catid : counted.at(-1)?.cid
  await DBManager.notify.updateCateCount({ cid: cid ?? catid, type })
}

/** The categories of an account, headed by all of them. What is unread shows only where there is something. */
export async function noticeTree(room: Account, readType: ReadType): Promise<CategoryNode[]> {
  const isCounted = readType === 'unread'
  const rows = await DBManager.notify.getCateFirst({ room })
  const nodes = await Promise.all(rows.map(row => withChildren(row, room, isCounted)))
  // The total comes from the account's digest and is not the sum of the nodes, so the two can
  // differ.
  const count = KWIMCache.getDigestManager().get(room)?.unreadNum ?? 0
  const all = {
    ...TodoAllCategoryFactory.allFist(),
    children: [TodoAllCategoryFactory.allSecond({ count })],
  }
  return [all, ...nodes.filter(node => !isCounted || node.count)]
}

/** Marks what was chosen before in a tree that was built anew. It may be gone. */
export function chosenIn(tree: CategoryNode[], cate1st = allFirst, cate2end = allSecond) {
  const first = tree.find(({ value }) => value === cate1st)
  // A second-level choice that is gone falls back to the first child; if the first-level one is
  // gone, both results are undefined.
  const second = first?.children?.find(({ value }) => value === cate2end) ?? first?.children?.[0]
  if (first) first.selected = true
  if (second) second.selected = true
  return { first, second }
}
