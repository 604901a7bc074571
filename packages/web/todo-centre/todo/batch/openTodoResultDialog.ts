import { launch } from '#web/base'
import type { ApprovalResult } from '../approval/approve'
import TodoResult from './TodoResult.vue'

/** Says how a batch has ended, and why some of it was refused. */
export function openTodoResultDialog(data: ApprovalResult, titleOf: (id: string) => string) {
  const container = document.querySelector('.KW-container') ?? undefined
  return launch(TodoResult, { data, titleOf }, { container })
}
