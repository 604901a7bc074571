import type { Attributes } from '../records'
import { action } from './action'

export const newScheduleActions = {
  /** A new appointment with what is known of it: a title, a group and its members. */
  openCreateSchedule: action<Attributes>(),
}

export const scheduleConflictActions = {
  /** Tells of other appointments at that time; the callback hears what the user wants. */
  openScheduleConflictDialog: action<{
    conflictList: unknown[]
    callback: (answer: { type: string }) => void
  }>(),
}
