import { computed, onScopeDispose } from 'vue'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { sendMsgToWidge } from '#common/mainWindow'
import { newestRequest } from '#common/newestRequest'
import { Toast } from '#web/base'
import { changeCentreSettings } from '../centre/settings'
import type { CategoryNode, CentreSettings } from '../centre/types'
import { noFilters } from './list/filters'
import { readPlan } from './list/queryPlan'
import { type SortChoice, doneSortOf, firstSortChoice, todoSortOf } from './list/sortChoice'
import type { TodoList } from './list/useTodoList'
import { TodoMenuAction, type TodoMenuCall } from './menuActions'
import type { RiskChoice } from './risk/useRiskCategories'

interface Asked {
  multiSelect: () => void
  ignoreAll: () => void
}

/** What the user chooses in the bar above the list. */
export function useTodoFilters({ filters, change }: TodoList, risk: RiskChoice, asked: Asked) {
  /** Ends with the user's own choice. */
  const orders = newestRequest()
  onScopeDispose(orders.drop)

  async function keepOrder(settings: CentreSettings) {
    orders.drop()
    if (await changeCentreSettings(settings)) return
    logger.warn({ message: '设置排序失败', extra: { settings } })
    Toast(lang('设置排序失败'))
  }

  /** Ends the plan that is in force. */
  function choose(node: CategoryNode) {
    const isOfRisk = risk.choose(node)
    const catid = isOfRisk ? [] : node.cids
    const isFirst = !isOfRisk && node.pcid === 0
    change({ ...risk.filter(), catid, catid1st: isFirst ? catid : [], plan: undefined })
  }

  function onMenuAction(...[code, value]: TodoMenuCall) {
    const { status, sortMode, timeMode } = filters.value
    switch (code) {
      case TodoMenuAction.CATEGORY_FILTER:
        return choose(value)
      case TodoMenuAction.TIME_FILTER:
        return change({ time: value, plan: undefined })
      case TodoMenuAction.QUERY_FILTER: {
        const plan = readPlan(value, status === 1)
        if (!plan) return logger.error({ message: '解析查询方案数据时出错', extra: { id: value._id } })
        risk.reset()
        return change({ ...noFilters, ...risk.filter(), plan })
      }
      case TodoMenuAction.MULTI_SELECT:
        return asked.multiSelect()
      case TodoMenuAction.IGNORE_ALL:
        return asked.ignoreAll()
      case TodoMenuAction.TODO_SORT:
        if (value === sortMode) return
        change({ sortMode: value })
        void sendMsgToWidge({ type: 'todo_sort_change', data: value })
        return void keepOrder(todoSortOf(value))
      case TodoMenuAction.DONE_SORT:
        if (value === timeMode) return
        change({ timeMode: value })
        return void keepOrder(doneSortOf(value))
    }
  }

  return {
    onMenuAction,
    isDefaultTime: computed(() => !filters.value.time.startTime),
    isPlanned: computed(() => filters.value.plan !== undefined),

    /** Takes over the orders that the service keeps. */
    async takeOrders() {
      const isOther = (known: SortChoice) =>
        known.sortMode !== filters.value.sortMode || known.timeMode !== filters.value.timeMode
      const isWanted = orders.begin()
      const known = await firstSortChoice(isWanted, late => isOther(late) && change(late))
      if (isWanted()) filters.value = { ...filters.value, ...known }
    },
  }
}
