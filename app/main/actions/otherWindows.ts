import { BrowserType } from '#constant/browserKinds'
import type { ShellEvent, ShellEvents } from '#constant/events'
import { defineActions, type Shell } from '#main/types'

/** An event with its own data. */
type EmitRequest = {
  [Event in ShellEvent]: undefined extends ShellEvents[Event]
    ? { event: Event; data?: ShellEvents[Event] }
    : { event: Event; data: ShellEvents[Event] }
}[ShellEvent]

/** Events from one page to the page of another kind of window. */
export const otherWindowActions = ({ bus, windowManager }: Shell) =>
  defineActions({
    'emit-main': (window, { event, data }: EmitRequest) =>
      bus.emitToWin(event, data, windowManager.mainWindow ?? window),
    'emit-sub': async (_window, { event, data }: EmitRequest) => {
      const image = windowManager.get(BrowserType.ImageWindow)
      // the user signs out, and what he has drawn is not for the next one
      if (event === 'win-close') return windowManager.destroy(BrowserType.ImageWindow)
      if (event === 'download-status') return bus.emitToWin(event, data, image)
      bus.emitToWin(event, data, image ?? (await windowManager.create(BrowserType.ImageWindow)))
    },
    'emit-cast': async (_window, { event, data }: EmitRequest) => {
      const cast = windowManager.get(BrowserType.CastWindow)
      if (event === 'win-stopAndDestroy') return bus.emitToWin(event, data, cast)
      bus.emitToWin(event, data, cast ?? (await windowManager.create(BrowserType.CastWindow)))
    },
  })
