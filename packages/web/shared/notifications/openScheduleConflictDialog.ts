import { launch } from '#web/base'
import ScheduleConflict from './ScheduleConflict.vue'

interface Conflict {
  conflictList: unknown[]
  callback: (answer: { type: string }) => void
}

/** Shows the appointments that another one overlaps, and asks whether to go on. */
export const openScheduleConflictDialog = (conflict: Conflict) => launch(ScheduleConflict, conflict)
