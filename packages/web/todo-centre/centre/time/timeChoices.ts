import { lang } from '#common/language'
import type { MenuEntry, TimeWindow } from '../types'

export type TimeChoiceId = 'allTime' | 'oneWeek' | 'twoWeek' | 'oneMonth' | 'customTime' | 'solutionQuery'

export interface TimeChoice extends MenuEntry {
  id: TimeChoiceId
}

const lastDays = (num: number) => lang('近<%=num%>天', { num })

/** The windows that a list can be narrowed to, with all of it chosen at first. */
export function timeChoices(hasPlans: boolean): TimeChoice[] {
  const choices: TimeChoice[] = [
    { id: 'allTime', name: lang('所有时间'), selected: true },
    { id: 'oneWeek', name: lastDays(7), selected: false },
    { id: 'twoWeek', name: lastDays(14), selected: false },
    { id: 'oneMonth', name: lastDays(30), selected: false },
    { id: 'customTime', name: lang('自定义'), selected: false },
  ]
  const plans: TimeChoice = { id: 'solutionQuery', name: lang('查询方案'), selected: false, showLine: true }
  return hasPlans ? [...choices, plans] : choices
}

/** Both ends of a picked range are the beginnings of days; the last one counts whole. */
export const wholeDays = ({ startTime, endTime }: TimeWindow): TimeWindow => ({
  startTime,
  endTime: Number(endTime) + 86_399_000,
})

export const isWholeRange = ({ startTime, endTime }: TimeWindow): boolean => Boolean(startTime && endTime)
