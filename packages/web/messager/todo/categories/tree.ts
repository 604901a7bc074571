/*
 * Builds the category strip for to-dos of one status from the local database. `readTree` reads the
 * first-level rows, and `branch` turns each into a node, using `collect` to sum up the rows behind
 * it and behind its children. Names come from `nameOf`, and `node` fills in the defaults. For
 * status 0 the risk entries handed in by the caller are put between the overall entry and the
 * categories.
 */
import { readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { DBManager } from '#im/database'
import { TodoAllCategoryFactory } from '../../centre/strip/allCategories'
import type { CategoryNode } from '../../centre/types'
import { allRisks } from '../risk/riskCategories'
import type { RiskCategoryItem } from '../risk/riskItem'

/** What stands first, beside the company's categories. */
const special = ['all_first', 'ai_first', 'risk_check_first']

/**
 * Code and source may be null; `collect` asks for them as empty strings.
 */
interface Row {
  id: string
  cid: string | null
  code: string | null
  source: string | null
  defName: string | null
  i18n: string | null
}

/**
 * Tries the user's language, then `zh_CN`, then the default name. An empty translation counts as
 * none.
 */
const nameOf = ({ i18n, defName }: Row) => {
  const names = readFields(i18n)
  return textOf(names[vuexBridge.getLanguage().alias ?? '']) || textOf(names.zh_CN) || (defName ?? '')
}

/**
 * What is given wins over the defaults. `showName` follows the name unless it is given itself.
 */
const node = (given: Partial<CategoryNode> & Pick<CategoryNode, 'name' | 'value'>): CategoryNode => ({
  showName: given.name,
  pcid: 0,
  cid: '',
  cids: [],
  type: 'first',
  count: 0,
  selected: false,
  ...given,
})

/** All rows behind an entry: those with the same code and source are one. */
async function collect({ code, source }: Row, status: number, pcids?: string[]) {
  // Without parent ids it is a first-level entry, with them a second-level one below any of these
  // parents.
  const place = pcids ? { cateType: 2, pcids } : { cateType: 1 }
  const rows = await DBManager.todoMessage.getCateByCodeSource({
    code: code ?? '',
    source: source ?? '',
    status,
    ...place,
  })
  // One hidden row hides the whole entry, while no rows at all leave it visible with a count of 0.
  return {
    cids: rows.map(({ cid }) => cid),
    count: rows.reduce((sum, { totalCount }) => sum + (totalCount ?? 0), 0),
    isVisible: rows.every(({ visible }) => Boolean(visible)),
  }
}

async function branch(row: Row, status: number): Promise<CategoryNode> {
  // Has to come first, since the children are looked up under every cid the entry covers, not just
  // the row's own.
  const own = await collect(row, status)
  const below = await DBManager.todoMessage.getCateSecond({ pcid: own.cids, status })
  const found = await Promise.all(
    below.map(async child => ({ child, ...(await collect(child, status, own.cids)) })),
  )
  const name = nameOf(row)
  const cid = textOf(row.cid)
  // what the user has hidden still counts in its parent
  const cids = [...own.cids, ...found.flatMap(child => child.cids)]
  // With 3 of its own, a visible child of 2 and a hidden one of 4, the parent says 9, although the
  // children on show add up to 2.
  const count = found.reduce((sum, child) => sum + child.count, own.count)
  // The first child stands for the whole category: it covers the same cids and count as its
  // parent, and shows the category's name in place of the general label.
  const all = node({
    name: lang('全部'),
    showName: name,
    value: `${cid}all`,
    type: 'cateAll',
    pcid: cid,
    cid,
    cids,
    count,
  })
  const children = found
    .filter(({ isVisible }) => isVisible)
    .map(({ child, cids: covered, count: waiting }) =>
      node({
        name: nameOf(child),
        value: child.id,
        type: 'first_1',
        pcid: child.pcid,
        cid: child.cid,
        cids: covered,
        count: waiting,
      }),
    )
  return node({ name, value: row.id, cid, cids, count, children: [all, ...children] })
}

/** The kinds of risk, as what is to be done first. */
const priority = (items: RiskCategoryItem[]) =>
  node({
    name: lang('优先处理'),
    value: 'ai_first',
    style: 'imageText',
    iconClass: 'icon-todo-process',
    iconTone: 'process',
    children: items.map(({ key, label, count = 0, tagColor }) =>
      node({
        name: label,
        value: `ai_${key === allRisks ? 'all' : key}`,
        type: 'first_1',
        pcid: 'ai_first',
        count,
        isAiRiskCategory: true,
        riskCategoryKey: key,
        tagColor,
      }),
    ),
  })

/**
 * The entry and its only child carry the same count, as there is nothing finer to choose between.
 */
const riskCheck = ({ count = 0 }: RiskCategoryItem) =>
  node({
    name: lang('风险检查'),
    value: 'risk_check_first',
    style: 'imageText',
    iconClass: 'icon-todo-risk',
    iconTone: 'warning',
    count,
    showInlineCount: true,
    isRiskCheck: true,
    children: [
      node({
        name: lang('全部'),
        showName: lang('风险检查'),
        value: 'risk_check_all',
        type: 'first_1',
        pcid: 'risk_check_first',
        count,
        isRiskCheck: true,
      }),
    ],
  })

interface Offered {
  /** How many to-dos wait in all. */
  total: number
  priorityItems: RiskCategoryItem[]
  riskCheckItem?: RiskCategoryItem
}

/** The strip of a tab: everything, what is urgent, and the categories, each with what lies below it. */
export async function readTree(status: number, offered: Offered): Promise<CategoryNode[]> {
  const rows = await DBManager.todoMessage.getCateFirst({ status })
  // Branches are read side by side, yet keep the order of the rows.
  const categories = await Promise.all(rows.map(row => branch(row, status)))
  const { total, priorityItems, riskCheckItem } = offered
  const all = {
    ...TodoAllCategoryFactory.allFist(),
    children: [TodoAllCategoryFactory.allSecond({ count: total })],
  }
  // Other statuses get no risk entries. For status 0, each of the two appears just when it has
  // something to offer: at least one priority item, or a risk check count other than 0.
  if (status !== 0) return [all, ...categories]
  return [
    all,
    ...(priorityItems.length ? [priority(priorityItems)] : []),
    ...(riskCheckItem?.count ? [riskCheck(riskCheckItem)] : []),
    ...categories,
  ]
}

/** Where nothing waits, there is nothing to choose; the chosen one stays. */
export const isOffered = ({ value, count }: CategoryNode, status: number, chosen: string): boolean =>
  status !== 0 || count !== 0 || special.includes(value) || value === chosen
