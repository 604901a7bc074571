import { defineActions, type Shell } from '#main/types'

export const trayActions = ({ trayIcon }: Shell) =>
  defineActions({
    'tray-create': (_window, _data?: Record<string, never>) => trayIcon.create(),
    'tray-setTitle': (_window, { title }: { title: string }) => trayIcon.setTitle(title),
    'tray-flashFrame': (_window, { flag, interval }: { flag: number | boolean; interval?: number }) =>
      flag ? trayIcon.flashFrame(interval) : trayIcon.stopFlashFrame(),
  })
