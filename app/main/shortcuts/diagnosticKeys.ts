/*
 * Registers key combinations for the whole desktop that open developer tools, the log folder and
 * the task manager. Each press looks up the focused window and does nothing when the client has
 * none.
 */
import { BrowserType } from '#constant/browserKinds'
import { appName } from '#constant/product'
import type { BrelWindow, Shell } from '#main/types'

const modifiers = 'Ctrl+Shift+Alt'

/** Keys for whoever looks after the client. They are the whole desktop's, but act only while it has the focus. */
export async function registerDiagnosticKeys({ runtime, windowManager, ctx, loggers }: Shell) {
  const { shortcuts, files } = runtime.desktop
  const { logger } = loggers

  const openFocusedDevTools = ({ webContents }: BrelWindow) => webContents.openDevTools()
  // Catches its own failure, because the key handler does not wait for the result.
  const openLogFolder = () =>
    files.open(ctx.logPath).catch((error: unknown) => logger.error('打开日志目录失败', { error }))
  const openTaskManager = () => windowManager.create(BrowserType.TaskMangerWindow)

  // Tries the letters of the product's name in turn and takes the first combination still free. If
  // none is, the loop below skips the entry.
  const letters = [...appName.toUpperCase()].map(letter => `${modifiers}+${letter}`)
  const toolsKey = letters.find(keys => !shortcuts.isRegistered(keys))
  const keys: [string | undefined, (window: BrelWindow) => unknown][] = [
    [toolsKey, openFocusedDevTools],
    [`${modifiers}+L`, openLogFolder],
    [`${modifiers}+P`, openTaskManager],
  ]
  for (const [accelerator, run] of keys) {
    if (!accelerator) continue
    await shortcuts.register(accelerator, () => {
      const window = windowManager.focusedWindow
      if (window) void run(window)
    })
  }
  logger.debug('全局快捷键注册完成')
}
