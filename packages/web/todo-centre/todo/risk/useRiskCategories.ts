import { computed, ref, shallowRef } from 'vue'
import { systemClock } from '#common/clock'
import { growingPause } from '#common/growingPause'
import { newestRequest } from '#common/newestRequest'
import { overtaking } from '#common/overtaking'
import { textOf } from '#common/json'
import type { CategoryNode } from '../../centre/types'
import { noRisk } from '../list/filters'
import {
  allRisks,
  getRiskCategoryItems,
  keepRiskCategoryItems,
  readRiskCategoryItems,
  riskCategoryTagIds,
  riskCheck,
  selectPriorityRiskItems,
  updateRiskCategoryCounts,
} from './riskCategories'
import type { RiskCategoryItem } from './riskItem'
import { type Tagged, hasRiskTags } from './tags'

/** The nodes of the strip that stand for risks instead of categories. */
const priority = 'ai_first'
const isCheckNode = ({ value, isRiskCheck }: CategoryNode) =>
  Boolean(isRiskCheck) || value === 'risk_check_first'

/** In ms. Longer the categories do not wait for the marks that stand before them. */
const patience = 3000

export type RiskChoice = ReturnType<typeof useRiskCategories>

/** The marks of to-dos, how many carry each, and which of them narrow the list down. */
export function useRiskCategories() {
  /** Nothing while they are unknown. */
  const riskCategoryItems = shallowRef<RiskCategoryItem[]>()
  const riskCategory = ref(allRisks)
  const chosen = ref<'priority' | 'check'>()
  const priorityRiskItems = computed(() => selectPriorityRiskItems(riskCategoryItems.value ?? []))
  const newest = newestRequest()
  /** The categories stand there without them by now. */
  let isLate = false
  /** To-dos that have come or gone. */
  const counted = overtaking()

  const isChildOfPriority = (node: CategoryNode) => Boolean(node.isAiRiskCategory)

  /** What it counts is of use when nothing has changed meanwhile. */
  async function ask(isWanted: () => boolean): Promise<RiskCategoryItem[] | undefined> {
    const pause = growingPause(500, 60_000)
    while (isWanted()) {
      const hasChanged = counted.begin()
      const items = await getRiskCategoryItems()
      if (!items || !hasChanged()) return items
      await new Promise<void>(done => void systemClock.after(pause.next(), done))
    }
  }

  async function load() {
    const isWanted = newest.begin()
    isLate = false
    const asked = ask(isWanted)
    if (!riskCategoryItems.value?.length) {
      const kept = await readRiskCategoryItems()
      if (!isWanted()) return
      riskCategoryItems.value = kept ?? riskCategoryItems.value
    }
    const items = await asked
    if (!isWanted()) return
    if (items) void keepRiskCategoryItems(items)
    // what stands there must not move under the pointer: the next opening has them
    if (isLate) return
    const shown = (riskCategoryItems.value = items ?? riskCategoryItems.value ?? [])
    if (!shown.some(({ key }) => key === riskCategory.value)) riskCategory.value = allRisks
  }

  /** The categories are there, and wait for nothing else. */
  function hurry() {
    systemClock.after(patience, () => {
      if (riskCategoryItems.value) return
      isLate = true
      riskCategoryItems.value = []
    })
  }

  return {
    riskCategoryItems,
    riskCategory,
    priorityRiskItems,
    isPriority: computed(() => chosen.value === 'priority'),
    isChecking: computed(() => chosen.value === 'check'),
    load,
    /** Another space has other marks. */
    loadAnew() {
      riskCategoryItems.value = undefined
      void load()
      hurry()
    },
    hurry,

    /** Whether the node is one of risks. */
    choose(node: CategoryNode): boolean {
      chosen.value = isCheckNode(node)
        ? 'check'
        : node.value === priority || isChildOfPriority(node)
          ? 'priority'
          : undefined
      const own = isChildOfPriority(node) ? textOf(node.riskCategoryKey) : ''
      riskCategory.value = chosen.value === 'check' ? riskCheck : own || allRisks
      return chosen.value !== undefined
    },
    reset() {
      chosen.value = undefined
      riskCategory.value = allRisks
    },

    /** What the choice means for the list. */
    filter() {
      if (chosen.value === 'check') return { tagIds: [riskCheck], isRiskCheck: true }
      if (!chosen.value) return noRisk
      return { ...noRisk, tagIds: riskCategoryTagIds(riskCategory.value, priorityRiskItems.value) }
    },

    /** A to-do has come or gone. */
    count(todo: Tagged, type?: string) {
      if (!hasRiskTags(todo)) return
      counted.note('')
      if (!riskCategoryItems.value?.length) return void load()
      riskCategoryItems.value = updateRiskCategoryCounts(riskCategoryItems.value, todo, type)
      void keepRiskCategoryItems(riskCategoryItems.value)
    },
  }
}
