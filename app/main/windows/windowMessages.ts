import { BrowserType, kindOf } from '#constant/browserKinds'
import type { WindowPlacement } from '#constant/records'
import type { BrelWindow, EventBus } from '#main/types'

/** Maximising tells itself in several steps on some systems. */
const settleTime = 100

/** Tells a window's page what happens to the window. */
export function tellPage(window: BrelWindow, bus: EventBus) {
  const { nativeWindow, webContents } = window
  const placement = (): WindowPlacement => ({
    maximize: nativeWindow.state === 'maximized',
    bounds: nativeWindow.bounds,
  })
  const tell = (channel: string) => () => webContents.send(channel, placement())
  const isMain = kindOf(window.browserType) === BrowserType.MessagerWindow
  const timeChanged = () => isMain && webContents.send('schedule-update-time')
  let maximizing: NodeJS.Timeout | undefined

  nativeWindow.on('state', (state, before) => {
    if (before === 'minimized') tell('win-restore')()
    if (state === 'minimized') return
    if (state !== 'maximized' && before !== 'maximized') return
    clearTimeout(maximizing)
    maximizing = setTimeout(tell(state === 'maximized' ? 'win-maximize' : 'win-unmaximize'), settleTime)
  })
  nativeWindow.on('resize', () => {
    tell('win-resize')()
    if (bus.isSubscribed(webContents.id, 'win-resize')) bus.emitToWin('win-resize', placement(), window)
  })
  nativeWindow.on('resized', tell('win-resized'))
  nativeWindow.on('moved', tell('win-moved'))
  nativeWindow.on('focus', () => {
    webContents.send('win-focus')
    timeChanged()
  })
  nativeWindow.on('blur', () => webContents.send('win-blur'))
  nativeWindow.on('shown', timeChanged)
  nativeWindow.once('closed', () => clearTimeout(maximizing))
}
