import { recordsOf, textOf } from '#common/json'
import type { IMTodo } from '#im/cache/todos/todo'
import type { TodoLabelRecord } from '../../centre/types'
import { isChecked } from '../risk/tags'

const found = (warnings: string): TodoLabelRecord => ({
  type: 'imageText',
  icon: 'icon-fail',
  text: warnings,
  color: '#FFA600',
  clickEnable: true,
})
const nothingFound: TodoLabelRecord = {
  type: 'imageText',
  icon: 'icon-entity-select',
  text: '',
  color: '#10B981',
  clickEnable: true,
}

/** What the risk check says, and the marks of the service. */
export function todoLabelList(todo: IMTodo): TodoLabelRecord[] {
  const { warningCount, tags } = todo
  const risk = Number(warningCount) > 0 ? found(textOf(warningCount)) : nothingFound
  const marks = recordsOf(tags).map(({ tagName, tagColor }) => ({
    type: 'text' as const,
    text: textOf(tagName),
    tagColor: textOf(tagColor),
  }))
  return isChecked(todo) ? [risk, ...marks] : marks
}

const gap = 8

/** How many labels fit into a line. While some are left, each one needs room for the button with their number, too. */
export function fitLabels(room: number, widths: number[], widthOfMore: (count: number) => number): number {
  const whole = widths.reduce((sum, width) => sum + width + gap, 0)
  if (whole <= room) return widths.length
  let used = 0
  for (const [index, width] of widths.entries()) {
    const left = widths.length - index - 1
    const more = left ? widthOfMore(left) + gap : 0
    if (used + width + gap + more > room) return index
    used += width + gap
  }
  return widths.length
}
