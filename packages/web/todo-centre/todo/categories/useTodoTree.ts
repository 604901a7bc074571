/*
 * Keeps the strip's nodes in step with the local table and the selection. reloadData reads the
 * tree, filters it, marks the chosen nodes and passes them to `select`. Two bus events lead there:
 * a to-do that comes or goes first adjusts its category's count and then reloads after a pause,
 * while a new order of the categories goes to the service and reaches the local table only once
 * accepted.
 */
import { onScopeDispose, ref } from 'vue'
import { debounceCall } from '#common/calls'
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { isError, serviceApi } from '#http'
import { insist } from '#http/insist'
import type { CategoryPlace } from '#http/messageCenterRecords'
import { KWIMCache } from '#im/cache'
import { IMTodoDigest } from '#im/cache/digests/todoDigest'
import { DBManager } from '#im/database'
import { Toast, useBusEvents } from '#web/base'
import { notePlaces } from '../../centre/placedCategories'
import type { CategoryNode } from '../../centre/types'
import type { RiskCategoryItem } from '../risk/riskItem'
import { findRiskCheckItem, selectPriorityRiskItems } from '../risk/riskCategories'
import { isOffered, readTree } from './tree'

interface Selection {
  cate1st: string
  cate2end: string
}

interface Strip {
  status: () => number
  /** What stands before the categories, which wait for it. */
  riskItems: () => RiskCategoryItem[] | undefined
  selection: () => Selection
  select: (first?: CategoryNode, second?: CategoryNode) => void
  /** The chosen one may be gone. */
  check: () => void
}

/**
 * 0 as long as the cache has no digest of this class.
 */
const waiting = () => {
  const entry = KWIMCache.getDigestManager().getTodoDigest()
  return entry instanceof IMTodoDigest ? entry.todoCount : 0
}

/**
 * A change that is not named here leaves the counts alone, but still draws the strip again.
 */
const steps: Partial<Record<string, 'plus' | 'minus'>> = {
  TODO_ADD: 'plus',
  TODO_IGNORE_CANCEL: 'plus',
  TODO_DONE: 'minus',
  TODO_DELETE: 'minus',
}

/** A burst of to-dos draws the strip once, in ms. */
const pause = 100

/** The categories of the strip, from the local table, which is counted on as to-dos come and go. */
export function useTodoTree({ status, riskItems, selection, select, check }: Strip) {
  const list = ref<CategoryNode[]>([])
  const newest = newestRequest(status)
  onScopeDispose(newest.drop)

  async function reloadData(given?: Selection) {
    // Taken before the read: if the request is no longer wanted once the tree has come, its result
    // must not replace the list.
    const isWanted = newest.begin()
    const known = riskItems()
    const items = known ?? []
    const tree = await readTree(status(), {
      total: waiting(),
      priorityItems: selectPriorityRiskItems(items),
      riskCheckItem: findRiskCheckItem(items),
    })
    if (!isWanted()) return
    // Read after the await, so a choice made during the read counts, unless the caller gave one.
    const { cate1st, cate2end } = given ?? selection()
    // In status 0 unknown risk items, unlike an empty list of them, hold the categories back: only
    // the node for everything is shown.
    const isWhole = known !== undefined || status() !== 0
    list.value = (isWhole ? tree : tree.slice(0, 1)).filter(node => isOffered(node, status(), cate1st))
    const first = list.value.find(({ value }) => value === cate1st)
    // If the second choice is gone, the first child takes its place, which for a category is the
    // one that covers all of it.
    const second = first?.children?.find(({ value }) => value === cate2end) ?? first?.children?.[0]
    for (const chosen of [first, second]) if (chosen) chosen.selected = true
    // If the chosen category is not in the list, the selection stays as it was.
    if (first) select(first, second)
  }
  const reloadSoon = debounceCall(() => void reloadData(), pause)

  async function todoCountChange(todo: unknown, change = '') {
    const { catid, catid1st } = fieldsOf(todo)
    const type = steps[change]
    // The lower category comes first. A to-do with neither id changes no count.
    const cid = textOf(catid) || textOf(catid1st)
    // Awaited, so that the reload reads the table with the new count.
    if (type && cid) await DBManager.todoMessage.caluInitiateCate({ cid, type })
    reloadSoon()
  }

  async function updateCategoryList(resultArr: CategoryPlace[]) {
    const result = await insist(() => serviceApi.todoCenter.categorySort({ sortList: resultArr }))
    if (isError(result)) {
      logger.error({ message: '更改分类设置异常', extra: { result, params: resultArr } })
      return Toast(lang('设置分类排序失败'))
    }
    Toast(lang('设置成功'))
    notePlaces(resultArr)
    // Written before the reload, which reads this table. `check` comes last, when the list shows
    // the new state.
    await DBManager.todoMessage.updateTodoCate(resultArr)
    await reloadData()
    check()
  }

  useBusEvents({
    todoCountChange: (todo, change) => void todoCountChange(todo, change),
    onTodoCategoryCommit: ({ resultArr }) => void updateCategoryList(resultArr as CategoryPlace[]),
  })

  return { list, reloadData }
}
