import { type Shell } from '#main/types'
import { registerPackageChannels } from '#main/update/packages'
import { createUpdateLog } from '#main/update/updateLog'

/** Everything that brings a newer client onto this computer. */
export function registerUpdates(shell: Shell) {
  registerPackageChannels(shell, createUpdateLog(shell.ctx.logPath))
}
