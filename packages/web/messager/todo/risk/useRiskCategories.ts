/*
 * Holds the marks, the one that is chosen and the kind of choice, and translates them into a
 * filter for the list. Loading fills the marks, choosing a node sets kind and mark together, and
 * filter reads both. Counts are adjusted in place of a new request as long as there are marks to
 * adjust.
 */
import { computed, ref, shallowRef } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { textOf } from '#common/json'
import type { CategoryNode } from '../../centre/types'
import { noRisk } from '../list/filters'
import {
  allRisks,
  getRiskCategoryItems,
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

export type RiskChoice = ReturnType<typeof useRiskCategories>

/** The marks of to-dos, how many carry each, and which of them narrow the list down. */
export function useRiskCategories() {
  const riskCategoryItems = shallowRef<RiskCategoryItem[]>([])
  const riskCategory = ref(allRisks)
  const chosen = ref<'priority' | 'check'>()
  const priorityRiskItems = computed(() => selectPriorityRiskItems(riskCategoryItems.value))
  const newest = newestRequest()

  const isChildOfPriority = (node: CategoryNode) => Boolean(node.isAiRiskCategory)

  async function load() {
    const isWanted = newest.begin()
    const items = await getRiskCategoryItems()
    // When load was called again during the wait, the older answer must not overwrite the newer
    // one.
    if (!isWanted()) return
    riskCategoryItems.value = items
    // A mark that is no longer among the new ones cannot stay chosen, so the choice falls back to
    // all.
    if (!items.some(({ key }) => key === riskCategory.value)) riskCategory.value = allRisks
  }

  return {
    riskCategoryItems,
    riskCategory,
    priorityRiskItems,
    isPriority: computed(() => chosen.value === 'priority'),
    isChecking: computed(() => chosen.value === 'check'),
    load,

    /** Whether the node is one of risks. */
    choose(node: CategoryNode): boolean {
      chosen.value = isCheckNode(node)
        ? 'check'
        : node.value === priority || isChildOfPriority(node)
          ? 'priority'
          : undefined
      const own = isChildOfPriority(node) ? textOf(node.riskCategoryKey) : ''
      // A child with key 7 gives 7; the priority node itself, a child without a key and a node
      // that is no risk give all.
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
      // With all chosen this becomes the key of each priority entry except all itself. The check
      // mark is not among them, since the priority entries leave it out.
      return { ...noRisk, tagIds: riskCategoryTagIds(riskCategory.value, priorityRiskItems.value) }
    },

    /** A to-do has come or gone. */
    count(todo: Tagged, type?: string) {
      if (!hasRiskTags(todo)) return
      // Without marks there is no count to change, so the totals are fetched instead and this
      // to-do is not added to them.
      if (!riskCategoryItems.value.length) return void load()
      riskCategoryItems.value = updateRiskCategoryCounts(riskCategoryItems.value, todo, type)
    },
  }
}
