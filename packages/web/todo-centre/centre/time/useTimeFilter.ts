import { computed, ref, shallowRef } from 'vue'
import { formatDateRange, getTimeRange } from '#common/timeRange'
import type { QueryPlan } from '#http/messageCenterRecords'
import type { TimeWindow } from '../types'
import { type TimeChoice, type TimeChoiceId, isWholeRange, timeChoices, wholeDays } from './timeChoices'

const noRange: TimeWindow = { startTime: '', endTime: '' }

interface Listeners {
  timeFilter: (window: TimeWindow) => void
  queryFilter?: (plan: QueryPlan) => void
}

/** Which window of time, or which plan, narrows a list down. A picker that is given up changes nothing. */
export function useTimeFilter({ timeFilter, queryFilter }: Listeners, hasPlans: () => boolean) {
  const choices = ref<TimeChoice[]>(timeChoices(hasPlans()))
  const current = ref<TimeChoiceId>('allTime')
  /** The last range that was picked: both ends are the beginnings of days. */
  const selectTime = shallowRef<TimeWindow>(noRange)
  const plan = shallowRef<QueryPlan>()
  const opened = ref<'customTime' | 'solutionQuery'>()

  const nameOf = (id: TimeChoiceId) => choices.value.find(choice => choice.id === id)?.name ?? ''
  const title = computed(() => {
    if (current.value === 'customTime') return formatDateRange(selectTime.value)
    if (current.value === 'solutionQuery') return plan.value?.name ?? ''
    return nameOf(current.value)
  })

  /** The menu marks what was clicked, also when its picker was given up. */
  function mark(id: TimeChoiceId) {
    current.value = id
    for (const choice of choices.value) choice.selected = choice.id === id
  }

  function choose(id: TimeChoiceId) {
    if (id === 'customTime' || id === 'solutionQuery') {
      if (id === 'customTime' && !isWholeRange(selectTime.value)) selectTime.value = noRange
      opened.value = id
      return
    }
    selectTime.value = noRange
    plan.value = undefined
    mark(id)
    timeFilter(getTimeRange(id))
  }

  function selectFinish(range: TimeWindow) {
    opened.value = undefined
    selectTime.value = range
    plan.value = undefined
    mark('customTime')
    timeFilter(wholeDays(range))
  }

  function giveUp() {
    opened.value = undefined
    mark(current.value)
  }

  function querySelect(chosen?: QueryPlan) {
    if (!chosen) return giveUp()
    opened.value = undefined
    plan.value = chosen
    mark('solutionQuery')
    queryFilter?.(chosen)
  }

  return {
    choices,
    current,
    title,
    selectTime,
    opened,
    selectedQueryId: computed(() => plan.value?._id ?? ''),
    choose,
    selectFinish,
    querySelect,
    giveUp,

    /** Back to all times, without a word to the list. The plan stays in force until another choice ends it. */
    initTime() {
      selectTime.value = noRange
      choices.value = timeChoices(hasPlans())
      mark('allTime')
    },

    /** Texts in another language; what was chosen stays. */
    translate() {
      choices.value = timeChoices(hasPlans())
      mark(current.value)
    },

    resetQuerySolution() {
      if (!plan.value) return
      plan.value = undefined
      selectTime.value = noRange
      mark('allTime')
      timeFilter({ startTime: 0, endTime: Date.now() })
    },
  }
}
