import { applicationActions } from '#main/actions/application'
import { type PlannedActions } from '#main/actions/planned'
import { windowActions } from '#main/actions/window'
import { type Shell } from '#main/types'

/** Every action of the shell. A room's table is added here, and its types reach the pages by that. */
export const shellActions = (shell: Shell) => ({
  ...windowActions,
  ...applicationActions(shell),
})

export type ShellActions = ReturnType<typeof shellActions> & PlannedActions
