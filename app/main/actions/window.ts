import type { Bounds } from '#constant/records'
import { type BrelWindow, defineActions } from '#main/types'

import { isMac } from '#main/platform'

interface Flag {
  flag: boolean
}

async function show(window: BrelWindow) {
  window.nativeWindow.setOpacity(1)
  await window.show()
}

/** What any window does when its own page asks. */
export const windowActions = defineActions({
  'win-show': async (window, { maximize }: { maximize?: boolean }) => {
    await show(window)
    if (maximize) await window.nativeWindow.setState('maximized')
  },
  'win-show-compensate': async window => {
    if (window.nativeWindow.opacity < 1) window.nativeWindow.setOpacity(1)
    if (!window.nativeWindow.visible) await window.show()
  },
  'win-hide': window => window.hide(),
  'win-focus': async window => {
    await window.nativeWindow.restore()
    if (!window.nativeWindow.visible) await window.show()
    await window.focus()
  },
  'win-restore': async window => {
    await window.nativeWindow.restore()
    await window.show()
  },
  'win-minimize': window => window.nativeWindow.setState('minimized'),
  'win-maximize': window => window.nativeWindow.setState('maximized'),
  'win-unmaximize': async window => {
    if (window.nativeWindow.state === 'maximized') await window.nativeWindow.setState('normal')
  },
  'win-isMaximized': window => window.nativeWindow.state === 'maximized',
  'win-isFullScreen': window => window.nativeWindow.state === 'fullScreen',
  /** macOS tells focus alone; elsewhere a hidden or minimised window can still report it. */
  'win-isFocused': ({ nativeWindow }) =>
    nativeWindow.focused && (isMac || (nativeWindow.visible && nativeWindow.state !== 'minimized')),
  'win-setFullScreen': async (window, { flag }: Flag) => {
    if (flag || window.nativeWindow.state === 'fullScreen') {
      await window.nativeWindow.setState(flag ? 'fullScreen' : 'normal')
    }
  },
  'win-flashFrame': (window, { flag }: Flag) => window.nativeWindow.flash(flag),
  'win-setAlwaysOnTop': (window, { flag }: Flag) =>
    window.nativeWindow.change({ alwaysOnTop: flag ? 'floating' : 'normal' }),
  'win-setResizable': (window, { enable }: { enable: boolean }) =>
    window.nativeWindow.change({ resizable: enable, maximizable: enable }),
  'win-isResizable': window => window.nativeWindow.options.resizable !== false,
  'win-getBounds': (window): Bounds => window.getBounds(),
  'win-setBounds': (window, { options }: { options: Partial<Bounds>; animate?: boolean }) =>
    window.nativeWindow.setBounds(options),
  'win-setMinimumSize': (window, { width, height }: { width: number; height: number }) =>
    window.nativeWindow.change({ minSize: { width, height } }),
  /** A fraction; -1 removes it. */
  'win-setProgressBar': (window, { progress }: { progress: number; mode?: 'normal' }) =>
    window.nativeWindow.setProgress(progress < 0 ? undefined : Math.min(progress, 1)),
  'win-openDevTools': (window, _options: { mode?: string }) => window.webContents.openDevTools(),
  'win-paste': window => window.webContents.edit('paste'),
})
