import { applicationActions } from '#main/actions/application'
import { captureActions } from '#main/actions/capture'
import { commandActions } from '#main/actions/commands'
import { desktopActions } from '#main/actions/desktop'
import { logonActions } from '#main/actions/logon'
import { otherWindowActions } from '#main/actions/otherWindows'
import { meetingActions } from '#main/actions/meetings'
import { screenCastActions } from '#main/actions/screenCast'
import { shortcutActions } from '#main/actions/shortcuts'
import { trayActions } from '#main/actions/tray'
import { webViewActions } from '#main/actions/webViews'
import { windowActions } from '#main/actions/window'
import type { Shell } from '#main/types'

/** Every action of the shell. A room's table is added here, and its types reach the pages by that. */
export const shellActions = (shell: Shell) => ({
  ...windowActions,
  ...logonActions(shell),
  ...otherWindowActions(shell),
  ...applicationActions(shell),
  ...desktopActions(shell),
  ...captureActions(shell),
  ...webViewActions(shell),
  ...trayActions(shell),
  ...shortcutActions(shell),
  ...commandActions(shell),
  ...meetingActions(shell),
  ...screenCastActions(shell),
})

export type ShellActions = ReturnType<typeof shellActions>
