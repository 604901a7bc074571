import type { PostOptions } from '#constant/channels/browser'
import type { PageRuntime } from '#constant/pageRuntime'
import type { LeftStorage, SessionStorageSnapshot } from '#constant/records'
import { tabRequests } from '#constant/tabRequests'
import { isOwnMessage, localeOf, onPageMessage, ownSource, versionOf } from '#preload/hostMessages'
import { createLoadError } from '#preload/loadError'
import { createOwnInfo } from '#preload/ownInfo'
import { createOpenedWindows, type OpenedWindow } from '#preload/openedWindows'

declare const runtime: PageRuntime

/** Web pages in the tabs of a browser window. */
const ownInfo = createOwnInfo(runtime)

const sendTo = (webContentsId: number, channel: string, ...args: unknown[]) =>
  runtime.send('sendToWebContents', { webContentsId, channel, args })
const toOwner = (channel: string, ...args: unknown[]) =>
  sendTo(ownInfo.get().ownerWebContentsId, channel, ...args)
const isRecord = (data: unknown): data is object =>
  typeof data === 'object' && data !== null && !Array.isArray(data)

/** Pages in a sandbox have no storage, and miss none. */
function withStorage<Result>(use: () => Result): Result | undefined {
  try {
    return use()
  } catch {
    return undefined
  }
}
const entriesOf = (snapshot: SessionStorageSnapshot = {}) => Object.entries(snapshot)

const left = runtime.sendSync('browser.consumePendingSessionStorage', runtime.id) as LeftStorage | null
withStorage(() => {
  for (const [name, text] of entriesOf(left?.session)) sessionStorage.setItem(name, text)
  for (const [name, text] of entriesOf(left?.local)) localStorage.setItem(name, text)
})

const windows = createOpenedWindows({
  ownId: runtime.id,
  open: runtime.openWindow,
  snapshot: () => withStorage(() => ({ ...sessionStorage }) as SessionStorageSnapshot) ?? {},
  post: (page, data, to) => sendTo(page, 'dataSync.sendPostMessage', data, { to } satisfies PostOptions),
  ask: runtime.invoke,
  load: (page, address) => runtime.invoke('browser.loadURL', page, address),
  leaveStorage: (targetWebContentsId, snapshot) =>
    runtime.send('browser.storePendingSessionStorage', { targetWebContentsId, snapshot }),
})
runtime.on('browser.windowOpened', opened => windows.opened(opened as OpenedWindow))
/** What the client says bears its mark; what the page says that opened this one comes from there, and never bears it. */
runtime.on('dataSync.sendPostMessage', (message, options) => {
  const { from, to = '*' } = (options ?? {}) as PostOptions
  if (to !== '*' && to !== location.origin) return
  if (from === undefined) {
    window.postMessage(isRecord(message) ? { ...message, messageSource: ownSource } : message, '*')
  } else if (!isOwnMessage(message)) {
    const tell = () => void dispatchEvent(new MessageEvent('message', { data: message, origin: from }))
    // what the opener says at once comes before anybody listens here
    if (document.readyState === 'loading') addEventListener('DOMContentLoaded', tell, { once: true })
    else tell()
  }
})

// The shell adds who says so.
onPageMessage(
  (data, frame) => toOwner('browser.onPostMessage', data, frame),
  ({ type }) => tabRequests.some(known => known === type),
)

runtime.expose({
  open: windows.open,
  close: () => toOwner('browser.windowClose'),
  korvane: {
    downloadFile: (record: object) => toOwner('browser.downloadFile', record),
    version: versionOf(navigator.userAgent),
    locale: localeOf(navigator.userAgent, 'locale'),
    errMash: createLoadError(async () => false),
  },
})
