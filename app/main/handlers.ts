import { shellActions } from '#main/actions/index'
import { registerDiagnostics } from '#main/browser/diagnostics'
import { registerDownloadedFiles } from '#main/browser/downloadedFiles'
import { registerUploads } from '#main/browser/uploads'
import { registerBrowser } from '#main/browser/index'
import { registerDownloadChannels } from '#main/files/downloadChannels'
import { registerFileChannels } from '#main/files/fileChannels'
import { registerWatchChannels } from '#main/files/watchChannels'
import { registerBrowserChannels } from '#main/messages/browserChannels'
import { registerPageChannels } from '#main/messages/pageChannels'
import { registerSessionStorages } from '#main/messages/sessionStorages'
import { registerNotifications } from '#main/notifications/channels'
import type { Shell } from '#main/types'
import { lingerWhenClosed } from '#main/windows/lingering'
import { registerWidgets } from '#main/widgets/channels'

/** Everything that pages can ask, but for what the database and the context answer themselves. */
export function registerHandlers(shell: Shell) {
  shell.router.registerActions(shellActions(shell))
  registerPageChannels(shell)
  registerBrowserChannels(shell)
  registerBrowser(shell)
  registerSessionStorages(shell)
  registerDownloadedFiles(shell)
  registerDiagnostics(shell)
  registerUploads(shell)
  registerFileChannels(shell)
  registerDownloadChannels(shell)
  registerWatchChannels(shell)
  registerNotifications(shell)
  registerWidgets(shell)
  lingerWhenClosed(shell, 'ImageWindow')
}
