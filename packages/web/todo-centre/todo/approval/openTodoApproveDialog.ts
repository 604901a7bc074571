import { launch } from '#web/base'
import type { ApproveDialog } from './answer'
import FSApprove from './FSApprove.vue'

/** Asks for a comment and a signature before to-dos are decided. */
export function openTodoApproveDialog({ onClose, ...options }: ApproveDialog & { onClose?: () => void }) {
  const container = document.querySelector('.KW-container') ?? undefined
  return launch(FSApprove, { isMultiApprove: true, ...options }, { container, closed: onClose })
}
