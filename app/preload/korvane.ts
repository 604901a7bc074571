import { md5 } from '@noble/hashes/legacy.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import type { PageRuntime } from '#constant/pageRuntime'
import type { PageStart } from '#constant/pageStart'
import type { ContextData, PageProgram } from '#constant/records'
import { getChannel, ipcChannel } from '#constant/ipcChannel'
import type { StageName } from '#constant/deploymentSettings'
import type { Korvane, PageContext, PageLogger, Updater } from '#preload/bridge'
import { createDataSync } from '#preload/dataSync'
import { createDiagnostor } from '#preload/diagnostor'
import { loadScript, loadStyle, runProgram } from '#preload/inject'
import { createLoadError } from '#preload/loadError'
import { createMessaging } from '#preload/messaging'
import { createOwnInfo } from '#preload/ownInfo'
import { createUsageReporter } from '#preload/usage'

type Invoke = Korvane['invoke']

const digestWith = (hash: (content: Uint8Array) => Uint8Array) => (content: string | Uint8Array) =>
  bytesToHex(hash(typeof content === 'string' ? utf8ToBytes(content) : content))

const updaterOf = ({ send, on }: Korvane['messaging']): Updater => ({
  useIncUpdater: data => send('update.incStartUp', data),
  startIncUpgrade: data => send('update.incImmediateUpdate', data),
  nextIncUpgrade: data => send('update.incNextUpdate', data),
  cleanUpdateCache: data => send('update.incClearCache', data),
  sendRendererMessage: signal => send('update.eleSignals', signal),
  receiveMainMesssage: handler => on('update.sendRendererMessage', handler),
})

function contextOf(invoke: Invoke, closeLoadingView: () => void): PageContext {
  const read = <Field extends keyof ContextData>(field: Field) =>
    invoke('korvane.getContext', field) as Promise<ContextData[Field]>
  return {
    getContextData: () => invoke('korvane.getContext') as Promise<ContextData>,
    getApiDomains: () => read('apiDomains'),
    getAppDomains: () => read('appDomains'),
    getUserInfo: () => read('userInfo'),
    getLocale: () => read('locale'),
    getTenantId: () => read('tenantId'),
    closeLoadingView,
  }
}

const usageAddress = ({ versionInfo, deploymentSettings: { stages } }: PageStart) =>
  (stages[versionInfo.stage as StageName] ?? stages.production).usageUrl

/** Puts the bridge of an own page together. */
export function createKorvane(runtime: PageRuntime, start: PageStart, logger: PageLogger): Korvane {
  const messaging = createMessaging(runtime)
  const { invoke, send } = messaging
  const ownInfo = createOwnInfo(runtime)
  const sendTo = (webContentsId: number, channel: string, ...args: unknown[]) =>
    send('sendToWebContents', { webContentsId, channel, args })

  const context = contextOf(invoke, () => send(`browser(${runtime.id}).closeLoading`))
  const dataSync = createDataSync({ invoke, messaging, sendTo, browserInfo: ownInfo.get }, logger)

  const programChannel = `browser(${runtime.id}).loadJsAndCss` as const
  runtime.on(programChannel, async program => {
    ownInfo.forget()
    try {
      await runProgram(program as PageProgram)
      send(programChannel, { ok: true })
    } catch (error) {
      send(programChannel, { ok: false, error: String(error) })
    }
  })

  const bridge = {
    invoke,
    send,
    sendTo,
    messaging,
    context,
    dataSync,
    uba: createUsageReporter({
      address: usageAddress(start),
      getUserInfo: context.getUserInfo,
      post: (address, batch) =>
        fetch(address, { method: 'POST', mode: 'no-cors', body: JSON.stringify(batch) }),
      whenIdle: task => requestIdleCallback(task),
    }),
    versionInfo: Object.freeze(start.versionInfo),
    ipcChannel,
    getChannel,
    updater: updaterOf(messaging),
    diagnostor: createDiagnostor({
      messaging,
      sendTo,
      browserInfo: ownInfo.get,
      isDebugged: start.versionInfo.logDebug !== 0,
      logger,
    }),
    errMash: createLoadError(() => invoke('widget.reloadSelf')),
    digest: { md5: digestWith(md5), sha256: digestWith(sha256) },
    loadScript,
    loadStyle,
    fileOf: runtime.fileOf,
    sendLarge: runtime.sendLarge,
    createGuest: runtime.createGuest,
    namespace(name: string, value: unknown) {
      if (name in korvane) throw new Error(`korvane.${name} is taken`)
      Object.defineProperty(korvane, name, { value, enumerable: true })
    },
  }
  const korvane = lock({} as Korvane, bridge)
  Object.defineProperty(korvane, 'browserInfo', { get: ownInfo.get, enumerable: true })
  return korvane
}

/** Members that no page code can replace; new names may be added. */
export function lock<Target extends object>(target: Target, members: object): Target {
  for (const [name, value] of Object.entries(members)) {
    Object.defineProperty(target, name, { value, enumerable: true })
  }
  return target
}
