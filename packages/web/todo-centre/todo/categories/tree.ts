/*
 * Builds the strip of categories from the local database. A CategorySource hides which table is
 * read: its first-level rows each become a node through branch, and collect adds up the rows that
 * are one entry. For a tab in status 0, readTree sets the risk nodes between everything and the
 * categories. The nodes come out unfiltered by count; isOffered is the test by which a caller
 * drops the empty ones.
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

interface Row {
  id: string
  cid: string | null
  code: string | null
  source: string | null
  defName: string | null
  i18n: string | null
}

/**
 * The user's language goes first, then zh_CN, then defName; if that is null too, the name is
 * empty.
 */
const nameOf = ({ i18n, defName }: Row) => {
  const names = readFields(i18n)
  return textOf(names[vuexBridge.getLanguage().alias ?? '']) || textOf(names.zh_CN) || (defName ?? '')
}

/**
 * `given` is spread last, so it wins over each default, also over the showName taken from the
 * name.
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

type Counted = Pick<Row, 'cid'> & { visible: unknown; totalCount?: number | null }

/** A table of categories, in which rows with the same code and source are one entry. */
export interface CategorySource {
  first: () => Promise<Row[]>
  below: (pcid: string[]) => Promise<(Row & { pcid: string | null })[]>
  /** All rows behind an entry; with parents those below them. */
  rowsOf: (entry: { code: string; source: string }, pcids?: string[]) => Promise<Counted[]>
}

/**
 * With parents the rows of the second level are asked for, without them those of the first.
 */
const ofTab = (status: number): CategorySource => ({
  first: () => DBManager.todoMessage.getCateFirst({ status }),
  below: pcid => DBManager.todoMessage.getCateSecond({ pcid, status }),
  rowsOf: (entry, pcids) =>
    DBManager.todoMessage.getCateByCodeSource({
      ...entry,
      status,
      ...(pcids ? { cateType: 2, pcids } : { cateType: 1 }),
    }),
})

/** Of what the user started. */
export const initiatedSource: CategorySource = {
  first: () => DBManager.todoMessage.getInitiateCate1st(),
  below: pcid => DBManager.todoMessage.getInitiateCate2end({ pcid }),
  // Parents are not passed on here: the rows are found by code and source alone.
  rowsOf: entry => DBManager.todoMessage.getInitiateCateByCode(entry),
}

/**
 * Sums up the rows of one entry, with a missing count as 0. A single hidden row hides the whole
 * entry, though its ids and count are still returned.
 */
async function collect({ rowsOf }: CategorySource, { code, source }: Row, pcids?: string[]) {
  const rows = await rowsOf({ code: code ?? '', source: source ?? '' }, pcids)
  return {
    cids: rows.map(({ cid }) => textOf(cid)),
    count: rows.reduce((sum, { totalCount }) => sum + (totalCount ?? 0), 0),
    isVisible: rows.every(({ visible }) => Boolean(visible)),
  }
}

async function branch(source: CategorySource, row: Row): Promise<CategoryNode> {
  const own = await collect(source, row)
  // Asks with the ids of all rows of the entry, since children may hang on different ones: a1 on
  // `a` and a2 on `aa`, when both are one entry.
  const below = await source.below(own.cids)
  // Each child is an entry as well and may have several rows. They are read side by side, and the
  // order of `below` is kept.
  const found = await Promise.all(
    below.map(async child => ({ child, ...(await collect(source, child, own.cids)) })),
  )
  const name = nameOf(row)
  const cid = textOf(row.cid)
  // what the user has hidden still counts in its parent
  const cids = [...own.cids, ...found.flatMap(child => child.cids)]
  // Starts from the entry's own count: own rows with 1 and 2, and children with 3 and 4, give 10.
  const count = found.reduce((sum, child) => sum + child.count, own.count)
  // Choosing this child means the whole category, so it carries the same ids and count as its
  // parent. The suffix keeps its value apart from the bare cid.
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
  // Hidden children drop out only here, after the sums above have taken them in.
  const children = found
    .filter(({ isVisible }) => isVisible)
    .map(({ child, cids: covered, count: waiting }) =>
      node({
        name: nameOf(child),
        value: child.id,
        type: 'first_1',
        pcid: child.pcid ?? '',
        cid: textOf(child.cid),
        cids: covered,
        count: waiting,
      }),
    )
  // The child for the whole category stands first, because useTodoTree falls back on the first
  // child when no other is found.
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
 * Has a single child that repeats its count, so that there is something to choose on the second
 * level too.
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

/** Everything, and the categories, each with what lies below it. */
export async function readCategories(
  source: CategorySource,
  total = 0,
): Promise<[CategoryNode, ...CategoryNode[]]> {
  const rows = await source.first()
  const all = {
    ...TodoAllCategoryFactory.allFist(),
    children: [TodoAllCategoryFactory.allSecond({ count: total })],
  }
  // The branches are read side by side but keep the order of the rows. If one read fails, the
  // whole call does.
  return [all, ...(await Promise.all(rows.map(row => branch(source, row))))]
}

/** The strip of a tab. What is to be done first has its place after everything. */
export async function readTree(status: number, offered: Offered): Promise<CategoryNode[]> {
  const { total, priorityItems, riskCheckItem } = offered
  const [all, ...categories] = await readCategories(ofTab(status), total)
  // In any other status the risk items are ignored, even if the caller hands some in.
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
