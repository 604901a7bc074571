import type { StrongDialogCard, StrongDialogTarget } from '#common/strongDialog'
import { launch } from '#web/base'
import { createStack } from './stack'
import StrongDialogStack from './StrongDialogStack.vue'

const stack = createStack()
let element: HTMLElement | undefined

/** The main view may have been left and entered again since, with another element. */
function mount() {
  if (element?.isConnected) return
  const container = document.querySelector('.KW-container') ?? undefined
  element = launch(StrongDialogStack, { stack }, { container }).element
}

export function showStrongDialogs(batch: { dialogVersion?: number; dialogs: StrongDialogCard[] }) {
  stack.show(batch)
  if (stack.totalList.value.length) mount()
}

export const closeStrongDialogs = (targets: StrongDialogTarget[]) => stack.close(targets)
export const closeSpecifiedType = (businessType: string) => stack.closeSpecifiedType(businessType)
