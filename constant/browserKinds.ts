/** What carries a page (the lowest six bits) and which kind of page it is. */
export const BrowserType = {
  NativeWindow: 1,
  NativeView: 2,
  WebView: 4,
  /** A window of the pool that nobody has taken. */
  BrelBaseWindow: 8,
  BrelWindow: 16,
  BrelView: 32,
  CaptureWindow: 64,
  CastWindow: 128,
  ImageWindow: 512,
  MessagerWindow: 1024,
  VideoWindow: 2048,
  TabBrowserWindow: 8192,
  TaskMangerWindow: 16384,
  WidgetWindow: 32768,
  WidgetPaneWindow: 65536,
  LoadingView: 2 ** 17,
  TabView: 2 ** 18,
  TabNodeView: 2 ** 19,
  AutoScaleView: 2 ** 20,
  NotificationWindow: 2 ** 21,
} as const

const carrierBits = 63

/** The kind's own bit: callers may pass 8192 or 8208 for a browser window. */
export const kindOf = (browserType: number): number => browserType & ~carrierBits

export const browserTypeTitles: Record<keyof typeof BrowserType, string> = {
  NativeWindow: '原生窗口',
  NativeView: '原生视图',
  WebView: '网页视图',
  BrelBaseWindow: '预创建窗口',
  BrelWindow: '窗口',
  BrelView: '视图',
  CaptureWindow: '截图',
  CastWindow: '投屏',
  ImageWindow: '图片预览',
  MessagerWindow: '主窗口',
  VideoWindow: '视频播放',
  TabBrowserWindow: '内置浏览器',
  TaskMangerWindow: '活动监视器',
  WidgetWindow: '小组件',
  WidgetPaneWindow: '小组件面板',
  LoadingView: '加载视图',
  TabView: '浏览器标签页',
  TabNodeView: '本地标签页',
  AutoScaleView: '浮层视图',
  NotificationWindow: '通知',
}

/** How the window and view managers treat a kind. */
export const BrowserMode = {
  /** One window; making it again answers the existing one. */
  Singleton: 1,
  MultiInstance: 2,
  /** Takes the pre-made window and loads the kind's page in it. */
  Redirect: 4,
  /** The same, for pages that are one program with several faces: the hash tells which. */
  Inject: 8,
  /** Made fresh, never from the pool. */
  NotPreset: 16,
  /** Opens on the display that shows the main window. */
  FollowMainWindow: 32,
  /** Only the maximised state is remembered and restored. */
  ResetMaximize: 64,
  /** Bounds and maximised state are remembered and restored. */
  ResetAll: 128,
  ResetNone: 256,
  Immediate: 512,
  /** Stays hidden until its page asks to be shown. */
  Lazy: 1024,
  /** The main window's cookies are copied into its session before its page runs. */
  SyncCookies: 2048,
  /** Closing closes it. */
  NotPermenent: 4096,
  /** Closing hides it. */
  Permenent: 8192,
  /** The style sheet `themeLink` of the context is put into each page that it loads. */
  ChangeTheme: 16384,
} as const

/** Who removes the loading view: the page by its message, or the end of its load. */
export const LoadingMode = { Manual: 1, Automatic: 2 } as const
export type LoadingMode = (typeof LoadingMode)[keyof typeof LoadingMode]

export const BrowserDisposition = {
  BackgroundTab: 'background-tab',
  Default: 'default',
  ForegroundTab: 'foreground-tab',
  SaveToDisk: 'save-to-disk',
  NewWindow: 'new-window',
} as const
export type BrowserDisposition = (typeof BrowserDisposition)[keyof typeof BrowserDisposition]

export const BrowserProcessType = {
  Browser: 'Browser',
  Tab: 'Tab',
  Utility: 'Utility',
  SandboxHelper: 'Sandbox helper',
  GPU: 'GPU',
  PepperPlugin: 'Pepper Plugin',
  PepperPluginBroker: 'Pepper Plugin Broker',
  Unknown: 'Unknown',
} as const
export type BrowserProcessType = (typeof BrowserProcessType)[keyof typeof BrowserProcessType]

export interface KindRecord {
  modes: number
  /** The page file that it loads, and the hash it finds there. Hosted tabs load what their maker says. */
  entry?: string
  hash?: string
  /** The data-sync channels that its page accepts. */
  accepts: readonly string[]
}
/** A kind without a number could not be asked for. */
type KindTable = Partial<Record<keyof typeof BrowserType, KindRecord>>

const M = BrowserMode
const satellite = M.Singleton | M.Inject | M.FollowMainWindow | M.Lazy | M.NotPermenent

export const windowKinds = {
  MessagerWindow: {
    modes: M.Singleton | M.Redirect | M.ResetAll | M.Immediate | M.Permenent,
    entry: 'index.html',
    accepts: [
      'dataSync.scheduleData',
      'dataSync.imageData',
      'dataSync.todolistData',
      'dataSync.TransferToLibrary',
      'dataSync.CollectImage',
    ],
  },
  CaptureWindow: {
    modes: M.MultiInstance | M.NotPreset | M.ResetNone | M.Immediate | M.NotPermenent,
    entry: 'screen-shot.html',
    accepts: [],
  },
  CastWindow: {
    modes: satellite | M.SyncCookies,
    entry: 'screen-cast.html',
    accepts: [
      'dataSync.languages',
      'dataSync.apiDomains',
      'dataSync.webPageInfo',
      'dataSync.ZoomFactor',
      'dataSync.tencentData',
    ],
  },
  ImageWindow: {
    modes: satellite | M.SyncCookies,
    entry: 'preview-image.html',
    hash: 'preview',
    accepts: ['dataSync.imageData', 'dataSync.languages', 'dataSync.apiDomains', 'dataSync.ZoomFactor'],
  },
  VideoWindow: {
    modes: satellite,
    entry: 'preview-video.html',
    accepts: ['dataSync.videoInfo', 'dataSync.languages'],
  },
  TabBrowserWindow: {
    modes: M.MultiInstance | M.Inject | M.ResetAll | M.Immediate | M.SyncCookies | M.NotPermenent,
    entry: 'browser.html',
    hash: 'browser',
    accepts: ['dataSync.languages', 'dataSync.webPageInfo', 'dataSync.ZoomFactor'],
  },
  TaskMangerWindow: {
    modes: M.Singleton | M.Inject | M.ResetNone | M.Immediate | M.NotPermenent,
    entry: 'browser.html',
    hash: 'task-manager',
    accepts: ['dataSync.languages', 'dataSync.webPageInfo'],
  },
  WidgetWindow: {
    modes:
      M.MultiInstance |
      M.Redirect |
      M.ResetNone |
      M.Immediate |
      M.SyncCookies |
      M.NotPermenent |
      M.ChangeTheme,
    entry: 'browser.html',
    hash: 'widget-pane',
    accepts: ['dataSync.todolistData', 'dataSync.languages', 'dataSync.apiDomains'],
  },
  WidgetPaneWindow: {
    modes: M.Singleton | M.NotPreset | M.Immediate | M.Permenent,
    entry: 'about:blank',
    accepts: [],
  },
  NotificationWindow: {
    modes: M.Singleton | M.Redirect | M.ResetNone | M.Immediate | M.Permenent,
    entry: 'notification.html',
    accepts: [],
  },
} as const satisfies KindTable
export type WindowKind = keyof typeof windowKinds

const hostedTab = M.MultiInstance | M.NotPreset | M.Immediate | M.SyncCookies

export const viewKinds = {
  LoadingView: { modes: M.MultiInstance | M.Inject | M.Immediate, entry: 'browserview.html', accepts: [] },
  AutoScaleView: { modes: M.MultiInstance | M.Inject | M.Lazy, entry: 'browserview.html', accepts: [] },
  TabView: { modes: hostedTab, accepts: [] },
  TabNodeView: { modes: hostedTab, accepts: [] },
} as const satisfies KindTable
export type ViewKind = keyof typeof viewKinds

const kindNames = new Map(
  Object.keys({ ...windowKinds, ...viewKinds }).map(name => [
    BrowserType[name as keyof typeof BrowserType] as number,
    name as WindowKind | ViewKind,
  ]),
)

/** The name of the kind that a number stands for, with or without its carrier bit. */
export const kindName = (browserType: number): WindowKind | ViewKind | undefined =>
  kindNames.get(kindOf(browserType))

export function kindRecord(browserType: number): KindRecord | undefined {
  const name = kindName(browserType)
  return name && { ...windowKinds, ...viewKinds }[name]
}
