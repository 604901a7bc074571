import type { IMTodo } from '#im/cache/todos/todo'

interface RequestState {
  text: string
  isAccepted?: boolean
}

const accepted = { text: '已同意', isAccepted: true }
const refused = { text: '已拒绝' }
const withdrawn = { text: '已撤销' }

/** What became of a request that members answer on the row itself, by its kind. */
const states: Record<string, Partial<Record<string, RequestState>>> = {
  joinGroup: { 1: accepted, 2: accepted, 3: accepted, '-1': refused },
  joinSpace: { 1: accepted, 2: accepted, 3: accepted, 4: refused, 5: withdrawn },
  groupApplyExpand: { 1: accepted, 2: refused, 3: withdrawn, 4: { text: '未申请' } },
}

export type RequestKind = 'joinGroup' | 'joinSpace' | 'groupApplyExpand'

/** Nothing for a to-do that an application decides. */
export const requestKindOf = ({ businessKey = '' }: Pick<IMTodo, 'businessKey'>): RequestKind | undefined =>
  Object.keys(states).find(kind => businessKey.startsWith(kind)) as RequestKind | undefined

export function requestStateOf(
  todo: Pick<IMTodo, 'businessKey' | 'pending' | 'doneStatus'>,
): RequestState | undefined {
  const kind = requestKindOf(todo)
  const { pending, doneStatus } = todo
  if (!kind || doneStatus === 0) return
  // nobody has accepted it, and it is done
  if (kind === 'joinGroup' && Number(pending) === 0 && doneStatus === 1) return refused
  return states[kind]![Number(pending)]
}

/** Whether the row offers what can be done with the to-do. */
export const isAnswerable = (todo: Pick<IMTodo, 'businessKey' | 'pending' | 'doneStatus'>): boolean =>
  !(requestKindOf(todo) === 'joinGroup' && todo.doneStatus === 1) &&
  (todo.doneStatus === 0 || todo.pending === 0)
