import { BrowserType, kindRecord } from '#constant/browserKinds'
import { type DataSyncChannel, dataSyncChannels } from '#constant/dataSync'
import type { BrowserInfo } from '#constant/records'
import type { DataSync, Korvane, PageLogger } from '#preload/bridge'

type Handler = (data: unknown) => void
type Bridge = Pick<Korvane, 'invoke' | 'messaging'> & {
  browserInfo(): BrowserInfo
  sendTo(webContentsId: number, channel: string, ...args: unknown[]): void
}

/** So many messages of a channel wait for their first handler; the oldest go. */
const mostWaiting = 50

function checked(channel: string): asserts channel is DataSyncChannel {
  if (!dataSyncChannels.includes(channel)) {
    throw new Error('参数错误, 请使用 constant/ipcChannel 定义的数据类型')
  }
}

/** Messages between pages, addressed by the kind of their window. Each page takes only what its own kind accepts. */
export function createDataSync(bridge: Bridge, logger: Pick<PageLogger, 'error'>): DataSync {
  const handlers = new Map<string, Set<Handler>>()
  const waiting = new Map<string, unknown[]>()
  /** One after the other for each kind, so that messages arrive in order also while their window is made. */
  const lastSent = new Map<number, Promise<unknown>>()

  const hand = (handler: Handler, channel: string, data: unknown) => {
    try {
      handler(data)
    } catch (error) {
      logger.error('事件回调执行失败', { channel, error })
    }
  }
  const arrive = (channel: string, data: unknown) => {
    if (!kindRecord(bridge.browserInfo().browserType)?.accepts.includes(channel)) {
      logger.error('synchronizer 不接收该通道的数据', { channel })
      return
    }
    const known = handlers.get(channel)
    if (known) return known.forEach(handler => hand(handler, channel, data))
    const list = waiting.get(channel) ?? []
    waiting.set(channel, [...list, data].slice(-mostWaiting))
  }
  for (const channel of dataSyncChannels) {
    bridge.messaging.on(channel as never, (_event: unknown, data: unknown) => arrive(channel, data))
  }

  const sendTo = (webContentsId: number, channel: string, data: unknown) => {
    checked(channel)
    bridge.sendTo(webContentsId, channel, data)
  }
  const inOrder = (kind: number, findPage: () => Promise<number>, channel: string, data: unknown) => {
    checked(channel)
    const send = async () => {
      const page = await findPage()
      sendTo(page, channel, data)
      return page
    }
    const sent = (lastSent.get(kind) ?? Promise.resolve()).then(send, send)
    lastSent.set(kind, sent)
    return sent
  }
  const toWindow = (kind: number) => (channel: string, data: unknown) =>
    inOrder(kind, () => bridge.invoke('browser.createWindow', kind), channel, data)

  async function browserPage() {
    const open = await bridge.invoke('browser.getLastFocusedWindow')
    if (!open) {
      const webPreferences = { partition: 'persist:browserwindow' }
      return bridge.invoke('browser.createWindow', BrowserType.TabBrowserWindow, { webPreferences })
    }
    // The tab is made meanwhile.
    bridge.invoke('browser.setWindowFocus', open).catch((error: unknown) => {
      logger.error('浏览器窗口未能激活', { error })
    })
    return open
  }

  return {
    async send(channel, data) {
      checked(channel)
      for (const page of await bridge.invoke('dataSync.getReceivers', channel)) sendTo(page, channel, data)
    },
    sendTo,
    sendToMessager: (channel, data) => sendTo(bridge.browserInfo().mainWebContentsId, channel, data),
    sendToCast: toWindow(BrowserType.CastWindow),
    sendToPreview: toWindow(BrowserType.ImageWindow),
    sendToVideoPlayer: toWindow(BrowserType.VideoWindow),
    sendToBrowser: (channel, data) => inOrder(BrowserType.TabBrowserWindow, browserPage, channel, data),
    async sendToWidget(widgetId, channel, data) {
      checked(channel)
      const page = await bridge.invoke('browser.getWidgetWebContentsId', BrowserType.WidgetWindow, widgetId)
      if (page) sendTo(page, channel, data)
    },
    receive(channel, handler) {
      checked(channel)
      const known = handlers.get(channel) ?? new Set()
      handlers.set(channel, known.add(handler as Handler))
      const early = waiting.get(channel) ?? []
      waiting.delete(channel)
      early.forEach(data => hand(handler as Handler, channel, data))
      return () => void known.delete(handler as Handler)
    },
  }
}
