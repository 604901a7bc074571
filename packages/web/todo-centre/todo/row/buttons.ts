import { fromJson, recordsOf, readFields, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import type { IMTodo } from '#im/cache/todos/todo'

interface TodoButton {
  type: string
  name: string
}

const agree = 'agree'
const reject = 'reject'

const given = ({ buttons }: IMTodo) => recordsOf(typeof buttons === 'string' ? fromJson(buttons) : buttons)

export const hasButtons = (todo: IMTodo): boolean => given(todo).length > 0

/** Whether the to-do can be ticked, to be approved with others. */
export const canTick = (todo: IMTodo): boolean =>
  todo.doneStatus === 0 && given(todo).some(({ callBackExecType }) => callBackExecType === agree)

/** The buttons that the tenant shows; the service names the main one first, and it stands last. */
export function buttonsOf(todo: IMTodo, shown: { showAgree: boolean; showRefuse: boolean }): TodoButton[] {
  const alias = vuexBridge.getLanguage().alias ?? ''
  return given(todo)
    .map(button => {
      const name = readFields(button.name)
      return { type: textOf(button.callBackExecType), name: textOf(name[alias]) || textOf(name.text) }
    })
    .filter(({ type }) => (type === agree && shown.showAgree) || (type === reject && shown.showRefuse))
    .reverse()
}
