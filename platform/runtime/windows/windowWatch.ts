import { Emitter } from '#runtime/emitter'
import type { Helper } from '#runtime/browser/helper'

/** What becomes of the browser's windows, by its own numbers for them. */
export interface WindowWatch extends Emitter<{ focused: [windowId: number]; placed: [windowId: number] }> {
  /** Whether it has the keyboard already. */
  focus(windowId: number): Promise<boolean>
}

const watch = `() => {
  const tell = (event, windowId) => tellShell(JSON.stringify({ about: 'window', data: { event, windowId } }))
  const windowTypes = ['normal', 'popup', 'app']
  chrome.windows.onFocusChanged.addListener(id => tell('focused', id), { windowTypes })
  chrome.windows.onBoundsChanged.addListener(({ id }) => tell('placed', id))
}`

export async function watchWindows(helper: Helper): Promise<WindowWatch> {
  const events = new Emitter<{ focused: [windowId: number]; placed: [windowId: number] }>()
  helper.told.on('window', data => {
    const { event, windowId } = data as { event: 'focused' | 'placed'; windowId: number }
    events.emit(event, windowId)
  })
  await helper.call(watch)
  return Object.assign(events, {
    focus: (windowId: number) =>
      helper.call<boolean>(
        `async id => {
          await chrome.windows.update(id, { focused: true })
          return (await chrome.windows.get(id)).focused
        }`,
        windowId,
      ),
  })
}
