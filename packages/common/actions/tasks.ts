import { type Attributes } from '../records'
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
  messagesToJiraTask: action<{ messages: readonly object[]; message: object }>(),
  openSchedulePage: action<Attributes>(),
  /** Tells of other appointments at that time; the callback hears what the user wants. */
  openScheduleConflictDialog: action<{
    conflictList: unknown[]
    callback: (answer: { type: string }) => void
  }>(),
  checkScheduleConflict: action<{ schedule: Attributes; callback: (answer: { type: string }) => void }>(),
  /** A new appointment with what is known of it: a title, a group and its members. */
  openCreateSchedule: action<Attributes>(),
  /** The widget of to-dos on the desktop asks for something. */
  todoWidgeHandle: action<{ type: string; data?: unknown }>(),
}
