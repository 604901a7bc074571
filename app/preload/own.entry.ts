import type { PageRuntime } from '#constant/pageRuntime'
import type { PageStart } from '#constant/pageStart'
import type { PageGlobals } from '#preload/bridge'
import { createGrowl, playMessageSound } from '#preload/growl'
import { coverWhileLoading } from '#preload/loadingCover'
import { createKorvane, lock } from '#preload/korvane'
import { createLocalActions } from '#preload/localActions'
import { createPageLogger } from '#preload/pageLogger'
import { createPaths } from '#preload/paths'
import { createRenderer } from '#preload/renderer'
import { followDrags } from '#preload/widgetDrag'

declare const runtime: PageRuntime

/** The client's own pages: everything that they find before their first line runs. */
const start = runtime.data as PageStart
coverWhileLoading(runtime, start.loading)
if (start.isWidget) followDrags(offset => runtime.send('widget.dragMove', offset))
// oxlint-disable-next-line no-console
const print = start.development ? console.log : undefined
const logger = createPageLogger('App', runtime.send, print)
const unhandled = createPageLogger('Unhandle', runtime.send)
const korvane = createKorvane(runtime, start, logger)
const growl = createGrowl({ messaging: korvane.messaging, logger, playSound: playMessageSound })
const renderer = createRenderer({
  localActions: createLocalActions({
    invoke: korvane.invoke,
    sendSync: korvane.messaging.sendSync,
    paths: createPaths(start.versionInfo.platform, start.folder),
    growl,
    fileOf: runtime.fileOf,
    logger,
  }),
  send: runtime.send,
  on: runtime.on,
  logger,
})

if (start.development) addEventListener('load', () => korvane.diagnostor.showPid())
addEventListener('error', ({ error, message }) => unhandled.error(error ?? message))
addEventListener('unhandledrejection', ({ reason }) => unhandled.error(reason))

lock(globalThis, {
  korvane,
  renderer,
  logger,
  socketLogger: createPageLogger('Conn', runtime.send, print),
  growl,
  processEnv: Object.freeze(start.processEnv),
  deploymentSettings: start.deploymentSettings,
} satisfies PageGlobals)
