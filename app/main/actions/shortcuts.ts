import { heldByPage } from '#main/heldByPage'
import { windowActions } from '#main/actions/window'
import { type BrelWindow, defineActions, type Shell } from '#main/types'

interface Keys {
  accelerator: string
}

const isText = (accelerator: unknown): accelerator is string => typeof accelerator === 'string'

async function showOrHide(window: BrelWindow) {
  if (windowActions['win-isFocused'](window)) await windowActions['win-minimize'](window)
  else await windowActions['win-focus'](window)
}

/** Keys that the user has chosen, for every program on his desktop. */
export function shortcutActions({ runtime, router, loggers }: Shell) {
  const { shortcuts } = runtime.desktop

  const commands: Record<string, (window: BrelWindow) => unknown> = {
    showWin: showOrHide,
    screenCapture: window => router.runAction(window, 'cut-screen', { from: 'shortcut' }),
  }

  async function run(key: string, window: BrelWindow) {
    if (window.isDestroyed() || !Object.hasOwn(commands, key)) return
    try {
      await commands[key]!(window)
    } catch (error) {
      loggers.logger.error('快捷键执行失败', { key, error })
    }
  }

  /** Fields of a page in which the user presses new keys. */
  const fieldsOf = heldByPage(() => void shortcuts.takeBack())

  return defineActions({
    'gs-release': ({ webContents }, { key }: { key: string }) => {
      fieldsOf(webContents).set(key, true)
      shortcuts.release()
    },
    'gs-takeBack': async ({ webContents }, { key }: { key: string }) => {
      const fields = fieldsOf(webContents)
      if (fields.delete(key) && !fields.size) await shortcuts.takeBack()
    },
    'gs-isRegistered': (_window, { accelerator }: Keys) =>
      isText(accelerator) ? shortcuts.isRegistered(accelerator) : undefined,
    'gs-unRegister': (_window, { accelerator }: Keys) => {
      if (isText(accelerator)) shortcuts.unregister(accelerator)
    },
    /** False when another program holds the keys. */
    'gs-register': (window, { accelerator, key }: Keys & { key: string }) => {
      if (!isText(accelerator)) return undefined
      if (key === 'screenCapture') void router.runAction(window, 'prepare-screen-cache')
      shortcuts.unregister(accelerator)
      return shortcuts.register(accelerator, () => void run(key, window))
    },
  })
}
