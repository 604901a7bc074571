import type { PostOptions } from '#constant/channels/browser'
import type { PageRuntime } from '#constant/pageRuntime'
import type { SessionStorageSnapshot } from '#constant/records'
import { isOwnMessage } from '#preload/hostMessages'
import { createOpenedWindows, type WindowAnswer } from '#preload/openedWindows'

/** Pages in a sandbox have no storage, and miss none. */
export function withStorage<Result>(use: () => Result): Result | undefined {
  try {
    return use()
  } catch {
    return undefined
  }
}

/** What the page's code does with the windows that it opens, and with the one that has opened it. */
export function connectPageWindows(
  runtime: PageRuntime,
  /** Messages that the client itself posts. */
  ofClient: (message: unknown) => void = () => {},
): Pick<ReturnType<typeof createOpenedWindows>, 'open' | 'windowAt'> {
  const windows = createOpenedWindows({
    ownId: runtime.id,
    open: runtime.openWindow,
    snapshot: () => withStorage(() => ({ ...sessionStorage }) as SessionStorageSnapshot) ?? {},
    post: (webContentsId, data, to) =>
      runtime.send('sendToWebContents', {
        webContentsId,
        channel: 'dataSync.sendPostMessage',
        args: [data, { to } satisfies PostOptions],
      }),
    ask: runtime.invoke,
    lead: runtime.leadWindow,
    disown: runtime.disownWindow,
    lastClick: runtime.lastClick,
    leaveStorage: (targetWebContentsId, snapshot) =>
      runtime.send('browser.storePendingSessionStorage', { targetWebContentsId, snapshot }),
  })
  runtime.on('browser.windowOpened', opened => windows.opened(opened as WindowAnswer))
  /** What the client says bears its mark; what other pages say comes from there, and never bears it. */
  runtime.on('dataSync.sendPostMessage', (message, options) => {
    const { from, fromId, to = '*' } = (options ?? {}) as PostOptions
    if (to !== '*' && to !== location.origin) return
    if (from === undefined) return ofClient(message)
    if (isOwnMessage(message)) return
    const told = { data: message, origin: from, lastEventId: String(fromId) }
    const tell = () => void dispatchEvent(new MessageEvent('message', told))
    // what the opener says at once comes before anybody listens here
    if (document.readyState === 'loading') addEventListener('DOMContentLoaded', tell, { once: true })
    else tell()
  })
  return { open: windows.open, windowAt: windows.windowAt }
}
