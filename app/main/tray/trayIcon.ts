import { readFile } from 'node:fs/promises'
import { BrowserType, LoadingMode } from '#constant/browserKinds'
import { appName } from '#constant/product'
import { isLinux, isMac } from '#main/platform'
import { tellOfPlainDesktop } from '#main/refusals'
import type { Shell } from '#main/types'
import type { Tray } from '#runtime/types'

/** The client may be there before the desktop's panel: at first soon, then every five minutes. */
const pauses = { first: 10_000, longest: 300_000 }
const usualInterval = 800

const nothing = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
)

/** The client's icon in the desktop's panel. It blinks while something waits to be read. */
export function createTrayIcon(
  shell: Pick<
    Shell,
    'runtime' | 'windowManager' | 'loggers' | 'getLang' | 'getAppPath' | 'quit' | 'configuration'
  >,
) {
  const { runtime, windowManager, loggers } = shell
  const { logger } = loggers
  let tray: Tray | undefined
  let icon: Buffer
  let making: Promise<void> | undefined
  let pause = pauses.first
  let again: NodeJS.Timeout | undefined
  let timer: NodeJS.Timeout | undefined
  /** Milliseconds; 0 while nothing waits to be read. */
  let interval = 0
  let title = ''

  async function open() {
    const main = windowManager.mainWindow
    if (!main) await windowManager.create(BrowserType.MessagerWindow, {}, { showLoading: LoadingMode.Manual })
    else {
      await windowManager.repair(main)
      await main.nativeWindow.restore()
      await main.show()
      await main.focus()
    }
  }

  async function clicked() {
    const main = windowManager.mainWindow
    // On Linux the panel opens the menu.
    if (isLinux) return
    if (isMac && main?.nativeWindow.focused) return main.hide()
    await open()
  }

  const commands: Record<string, () => unknown> = { open, quit: () => shell.quit() }
  const menu = () => [
    { id: 'open', label: shell.getLang('打开') },
    { id: 'quit', label: shell.getLang('退出') },
  ]

  async function make() {
    clearTimeout(again)
    try {
      icon = await readFile(shell.getAppPath('assets/app_imgs/tray.png'))
      const made = await runtime.desktop.tray.create({ icon, tooltip: appName, title, menu: menu() })
      made.on('menu', id => void commands[id]?.())
      made.on('click', () => void clicked())
      tray = made
      logger.info('托盘创建完成')
      blink()
    } catch (error) {
      logger.warn('托盘创建失败', { error })
      const main = windowManager.mainWindow
      // It would fail each time.
      if (runtime.desktop.isPlain) return main && (await tellOfPlainDesktop(shell, main.nativeWindow))
      again = setTimeout(() => void create(), pause).unref()
      pause = Math.min(pause * 2, pauses.longest)
    } finally {
      making = undefined
    }
  }

  /** Once. A desktop without a panel has none. */
  async function create() {
    if (!tray) await (making ??= make())
  }

  function blink() {
    if (!tray || !interval || timer) return
    let isOn = true
    timer = setInterval(() => {
      isOn = !isOn
      tray?.setIcon(isOn ? icon : nothing)
    }, interval)
  }

  function stopFlashFrame() {
    interval = 0
    if (!timer) return
    clearInterval(timer)
    timer = undefined
    tray?.setIcon(icon)
  }

  return {
    create,
    /** In the language that the client speaks now. */
    relabel: () => tray?.setMenu(menu()),
    /** Beside the icon, where the desktop shows one. */
    setTitle(text: unknown) {
      if (typeof text === 'string') title = text
      if (tray) tray.setTitle(title)
      else void create()
    },
    flashFrame(given: unknown) {
      interval ||= Math.abs(Number(given)) || usualInterval
      blink()
    },
    stopFlashFrame,
  }
}
export type TrayIcon = ReturnType<typeof createTrayIcon>
