/*
 * Builds the `korvane` object for a widget's page. One messaging object carries the drag offsets,
 * the data between pages and the page's own `invoke` and `send`. Exposing comes last, since it
 * hands out what the steps before have made.
 */
import { getChannel, ipcChannel } from '#constant/ipcChannel'
import type { PageRuntime } from '#constant/pageRuntime'
import type { PageStart } from '#constant/pageStart'
import { createDataSync } from '#preload/dataSync'
import { createLoadError } from '#preload/loadError'
import { createMessaging } from '#preload/messaging'
import { createOwnInfo } from '#preload/ownInfo'
import { followDrags } from '#preload/widgetDrag'

declare const runtime: PageRuntime

/** Web pages that fill a widget's window. The shell refuses whatever else they might try. */
const messaging = createMessaging(runtime)
const { invoke, send } = messaging
followDrags(offset => send('widget.dragMove', offset))
const ownInfo = createOwnInfo(runtime)
/**
 * Of the data functions only these two are passed on to the page, and the logger drops their
 * errors silently.
 */
const { receive, sendToMessager } = createDataSync(
  {
    browserInfo: ownInfo.get,
    invoke,
    messaging,
    sendTo: (webContentsId, channel, ...args) => send('sendToWebContents', { webContentsId, channel, args }),
  },
  { error: () => {} },
)

runtime.expose({
  korvane: {
    versionInfo: (runtime.data as Pick<PageStart, 'versionInfo'> | undefined)?.versionInfo,
    ipcChannel,
    getChannel,
    errMash: createLoadError(() => invoke('widget.reloadSelf')),
    context: {
      // Asked anew at each call; nothing is remembered here.
      getLocale: () => invoke('korvane.getContext', 'locale'),
      getTenantId: () => invoke('korvane.getContext', 'tenantId'),
    },
    dataSync: { receive, sendToMessager },
    invoke,
    send,
    // A getter, so the info is fetched when the property is read, not while this object is built.
    get browserInfo() {
      return ownInfo.get()
    },
  },
})
