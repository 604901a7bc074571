import type { PageRuntime } from '#constant/pageRuntime'
import type { LeftStorage, SessionStorageSnapshot } from '#constant/records'
import { tabRequests } from '#constant/tabRequests'
import { localeOf, onPageMessage, ownSource, versionOf } from '#preload/hostMessages'
import { createLoadError } from '#preload/loadError'
import { createOwnInfo } from '#preload/ownInfo'
import { connectPageWindows, withStorage } from '#preload/pageWindows'

declare const runtime: PageRuntime

/** Web pages in the tabs of a browser window. */
const ownInfo = createOwnInfo(runtime)

const sendTo = (webContentsId: number, channel: string, ...args: unknown[]) =>
  runtime.send('sendToWebContents', { webContentsId, channel, args })
const toOwner = (channel: string, ...args: unknown[]) =>
  sendTo(ownInfo.get().ownerWebContentsId, channel, ...args)
const isRecord = (data: unknown): data is object =>
  typeof data === 'object' && data !== null && !Array.isArray(data)

const entriesOf = (snapshot: SessionStorageSnapshot = {}) => Object.entries(snapshot)

withStorage(() => {
  const left = runtime.sendSync('browser.consumePendingSessionStorage', runtime.id) as LeftStorage | null
  for (const [name, text] of entriesOf(left?.session)) sessionStorage.setItem(name, text)
  for (const [name, text] of entriesOf(left?.local)) localStorage.setItem(name, text)
})

const windows = connectPageWindows(runtime, message =>
  window.postMessage(isRecord(message) ? { ...message, messageSource: ownSource } : message, '*'),
)

// The shell adds who says so.
onPageMessage(
  (data, frame) => toOwner('browser.onPostMessage', data, frame),
  ({ type }) => tabRequests.some(known => known === type),
)

/** What the page does at its end, as telling its opener: its view goes without a word. */
let endings = ['beforeunload', 'pagehide', 'unload']
function end() {
  const last = endings
  endings = []
  for (const name of last) dispatchEvent(new Event(name))
  toOwner('browser.windowClose')
}

runtime.expose({
  ...windows,
  /** Pages print and close as they load. The browser's dialog comes after their load, and holds timers back. */
  close: () => void setTimeout(end),
  korvane: {
    downloadFile: (record: object) => toOwner('browser.downloadFile', record),
    version: versionOf(navigator.userAgent),
    locale: localeOf(navigator.userAgent, 'locale'),
    errMash: createLoadError(async () => false),
  },
})
