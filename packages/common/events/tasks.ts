import type { Attributes, Push } from '../records'

export interface TasksEvents {
  onTodoConnect: [increment: { data: unknown[] }]
  onTodoUpdate: [attributes: Attributes]
  onTodoDone: [todo: unknown, push?: Push]
  onTodoCancel: [detail: unknown]
  /** Here or on another device. */
  onAllTodosIgnored: []
  todoCountChange: [todo: unknown, change?: string]
  onTodoCategoryCommit: [commit: { resultArr: unknown[] }]
  todoResult: [done: boolean]
  onConnect: [increment: { data: unknown[]; room: string }]
  onNotifyUpdate: [id: string]
  /** Notices were read, here or on another device. */
  notifyStateChange: [attributes: Attributes]
  /**
   * Every field is optional, so a handler must cope with an empty target; `date` may be text or a
   * number.
   */
  switchTargetSchedule: [
    target: { teamId?: string; extParams?: unknown; id?: string; date?: string | number },
  ]
  onScheduleStateChange: [record: unknown]
  refreshCalendar: []
  reloadSchedule: [attributes: Attributes]
}
