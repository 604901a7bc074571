import { dirname, join } from 'node:path'
import type { FileFilter } from '#constant/channels/files'
import type { Bounds } from '#constant/records'
import { defineActions, type Shell } from '#main/types'
import { tellRefusal } from '#main/refusals'
import { displayOf } from '#main/windows/placement'

interface OpenDialog {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  filters?: FileFilter[]
  properties?: string[]
}

/** The user's dialogs, files and clipboard. */
export function desktopActions({ runtime, loggers, getLang }: Shell) {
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
    'shell-openItem': async (window, { fullPath }: { fullPath: string }) => {
      try {
        await files.open(fullPath)
      } catch (err) {
        loggers.logger.error('打开文件报错', { path: fullPath, err })
        tellRefusal(window.nativeWindow, getLang('文件无法打开，可能没有安装对应的程序'))
      }
    },
    'shell-showItemInFolder': async (window, { fullPath }: { fullPath: string }) => {
      try {
        await files.showInFolder(fullPath)
      } catch (err) {
        loggers.logger.error('打开文件夹报错', { path: fullPath, err })
        tellRefusal(window.nativeWindow, getLang('文件夹无法打开'))
      }
    },
    /** The display that holds most of the rectangle. */
    'screen-getDisplayMatching': (_window, { rect }: { rect: Bounds }) => displayOf(rect, screens.all()),
    /** Better an empty clipboard than an older text that the user takes for this one. */
    'clipboard-writeText': async (_window, { text }: { text?: string; type?: string }) => {
      if (text === undefined) return
      await clipboard.write({ text }).catch(() => clipboard.clear())
    },
  })
}
