import { type PageRuntime } from '#constant/pageRuntime'
import { type SessionStorageSnapshot } from '#constant/records'
import { localeOf, onPageMessage, ownSource, versionOf } from '#preload/hostMessages'
import { createLoadError } from '#preload/loadError'
import { createOwnInfo } from '#preload/ownInfo'
import { createOpenedWindows, type OpenedWindow } from '#preload/openedWindows'

declare const runtime: PageRuntime

/** Web pages in the tabs of a browser window. */
const ownInfo = createOwnInfo(runtime)

const sendTo = (webContentsId: number, channel: string, ...args: unknown[]) =>
  runtime.send('sendToWebContents', { webContentsId, channel, args })
const toOwner = (channel: string, content: unknown) =>
  sendTo(ownInfo.get().ownerWebContentsId, channel, content)
const isRecord = (data: unknown): data is object => typeof data === 'object' && data !== null

/** Pages in a sandbox have no storage, and miss none. */
function withStorage<Result>(use: (storage: Storage) => Result): Result | undefined {
  try {
    return use(sessionStorage)
  } catch {
    return undefined
  }
}

const left = runtime.sendSync('browser.consumePendingSessionStorage', runtime.id)
withStorage(storage => {
  for (const [name, text] of Object.entries((left ?? {}) as SessionStorageSnapshot))
    storage.setItem(name, text)
})

const openWindow = window.open.bind(window)
const windows = createOpenedWindows({
  ownId: runtime.id,
  open: openWindow,
  snapshot: () => withStorage(storage => ({ ...storage }) as SessionStorageSnapshot) ?? {},
  post: (page, data) => sendTo(page, 'dataSync.sendPostMessage', data),
  ask: runtime.invoke,
  leaveStorage: (targetWebContentsId, snapshot) =>
    runtime.send('browser.storePendingSessionStorage', { targetWebContentsId, snapshot }),
})
runtime.on('browser.windowOpened', opened => windows.opened(opened as OpenedWindow))
runtime.on('dataSync.sendPostMessage', data =>
  window.parent.postMessage(isRecord(data) ? { ...data, messageSource: ownSource } : data, '*'),
)

/** The paths of what the user dropped here last. The page names files, but only the user gives them. */
let dropped: Promise<string[]> = Promise.resolve([])
addEventListener(
  'drop',
  ({ isTrusted, dataTransfer }) => {
    if (isTrusted && dataTransfer?.files.length) dropped = runtime.pathsOfFiles([...dataTransfer.files])
  },
  true,
)

onPageMessage(async (data, messageOrigin) => {
  // the page may be another one before the answer comes
  const pageAddress = location.href
  const [tenantId, droppedPaths] = await Promise.all([
    runtime.invoke('korvane.getContext', 'tenantId'),
    dropped.catch(() => []),
  ])
  toOwner('browser.onPostMessage', {
    ...(isRecord(data) ? data : { data }),
    webContentsId: runtime.id,
    pageAddress,
    messageOrigin,
    droppedPaths,
    tenantId,
  })
})

Object.assign(window, {
  open: windows.open,
  close: () => toOwner('browser.windowClose', runtime.id),
  korvane: {
    downloadFile: (record: object) =>
      toOwner('browser.downloadFile', { ...record, dataCenterHost: location.href }),
    version: versionOf(navigator.userAgent),
    locale: localeOf(navigator.userAgent, 'locale'),
    errMash: createLoadError(async () => false),
  },
})
