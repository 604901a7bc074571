import { dirname, join } from 'node:path'
import { type FileFilter } from '#constant/channels/files'
import { type Bounds } from '#constant/records'
import { defineActions, type Shell } from '#main/types'
import { displayOf } from '#main/windows/placement'

interface OpenDialog {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  filters?: FileFilter[]
  properties?: string[]
}

/** The user's dialogs, files and clipboard. */
export function desktopActions({ runtime, loggers }: Shell) {
  const { dialogs, files, clipboard, application, screens } = runtime.desktop
  let lastFolder = ''

  return defineActions({
    'dialog-showOpenDialog': async (window, options: OpenDialog) => {
      const { title, buttonLabel, filters, properties = [] } = options
      const filePaths = await dialogs.open({
        title,
        buttonLabel,
        filters,
        defaultPath: options.defaultPath || lastFolder || application.folder('downloads'),
        folders: properties.includes('openDirectory') && !properties.includes('openFile'),
        multiple: properties.includes('multiSelections'),
        parent: window.nativeWindow,
      })
      if (filePaths[0]) lastFolder = dirname(filePaths[0])
      return { canceled: filePaths.length === 0, filePaths }
    },
    'dialog-showSaveDialog': async (
      window,
      { title, defaultPath = '' }: { title?: string; defaultPath?: string },
    ) => {
      const inDownloads = dirname(defaultPath) === '.'
      const filePath = await dialogs.save({
        title,
        defaultPath: inDownloads ? join(application.folder('downloads'), defaultPath) : defaultPath,
        parent: window.nativeWindow,
      })
      loggers.logger.info('选择文件路径', { filePath })
      return { filePath, dirname: filePath && dirname(filePath) }
    },
    'shell-openItem': async (_window, { fullPath }: { fullPath: string }) => {
      try {
        await files.open(fullPath)
      } catch (err) {
        loggers.logger.error('打开文件报错', { path: fullPath, err })
      }
    },
    'shell-showItemInFolder': (_window, { fullPath }: { fullPath: string }) => files.showInFolder(fullPath),
    /** The display that holds most of the rectangle. */
    'screen-getDisplayMatching': (_window, { rect }: { rect: Bounds }) => displayOf(rect, screens.all()),
    /** Better an empty clipboard than an older text that the user takes for this one. */
    'clipboard-writeText': async (_window, { text }: { text?: string; type?: string }) => {
      if (text === undefined) return
      await clipboard.write({ text }).catch(() => clipboard.clear())
    },
  })
}
