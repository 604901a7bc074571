import { getChannel, ipcChannel } from '#constant/ipcChannel'
import { type PageRuntime } from '#constant/pageRuntime'
import { type PageStart } from '#constant/pageStart'
import { createDataSync } from '#preload/dataSync'
import { lock } from '#preload/korvane'
import { createLoadError } from '#preload/loadError'
import { createMessaging } from '#preload/messaging'

declare const runtime: PageRuntime

/** Web pages that fill a widget's window. The shell refuses whatever else they might try. */
const messaging = createMessaging(runtime)
const { invoke, send, sendSync } = messaging
const browserInfo = sendSync('browser.getBrowserInfoWhenPreload')
const { receive, sendToMessager } = createDataSync(
  {
    browserInfo,
    invoke,
    messaging,
    sendTo: (webContentsId, channel, ...args) => send('sendToWebContents', { webContentsId, channel, args }),
  },
  { error: () => {} },
)

const korvane = {
  browserInfo,
  versionInfo: (runtime.data as Pick<PageStart, 'versionInfo'> | undefined)?.versionInfo,
  ipcChannel,
  getChannel,
  errMash: createLoadError(() => invoke('widget.reloadSelf')),
  context: {
    getLocale: () => invoke('korvane.getContext', 'locale'),
    getTenantId: () => invoke('korvane.getContext', 'tenantId'),
  },
  dataSync: { receive, sendToMessager },
  invoke,
  send,
}
lock(globalThis, { korvane: lock({}, korvane) })
