import type { HostMessageSource, PageRuntime } from '#constant/pageRuntime'
import { createHostCommands } from '#preload/hostCommands'
import { isOwnMessage, localeOf, onPageMessage, versionOf } from '#preload/hostMessages'
import { connectPageWindows } from '#preload/pageWindows'

declare const runtime: PageRuntime

/** Web pages inside one of the client's own pages. They speak with that page and with nobody else. */
/** `frame`: the origin of another site's frame, if that is who speaks. */
const toHost = (channel: string, record: unknown, frame?: string) =>
  runtime.sendToHost(channel, record, { frame, click: runtime.lastClick() } satisfies HostMessageSource)
const sendToWindow = (record: unknown) => toHost('ipc-message-from-webview', record)
const { members, settle } = createHostCommands(toHost)

addEventListener('message', ({ data }) => {
  if (isOwnMessage(data) && data.type === 'HOST_CALLBACK') settle(data)
})
// The page's own code may have replaced `postMessage` among its globals.
runtime.on('host-message', (message, to) => window.postMessage(message, to as string))
onPageMessage((data, frame) => toHost('ipc-message-from-webview', data, frame))
addEventListener('mousedown', ({ isTrusted }) => isTrusted && runtime.sendToHost('webview-click'), true)

runtime.expose({
  ...connectPageWindows(runtime),
  korvane: {
    sendToWindow,
    version: versionOf(navigator.userAgent),
    locale: localeOf(navigator.userAgent, 'webviewLocale'),
    ...members,
  },
  _bridge: { send: sendToWindow },
})
