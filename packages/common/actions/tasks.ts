import type { Attributes } from '../records'
import { action } from './action'

export const tasksActions = {
  /** Makes a task, or an issue of the tracker, of messages. */
  messageToTask: action<{
    messages: readonly object[]
    qzId?: string
    isMultiSelect?: boolean
    /** What the task page is told. Left out, it is made of the messages. */
    taskData?: Attributes
  }>(),
}
