import type { BrowserDisposition, BrowserProcessType, LoadingMode } from '#constant/browserKinds'

/** Plain records that cross between the shell and the pages. */

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Bounds extends Point, Size {}

/** A member's record as the sign-in service gives it; the shell reads `member_id` alone. */
export interface UserInfo {
  member_id?: string | number | null
  [field: string]: unknown
}

/** The part of a path that names a service → the code that replaces it. In a list each is its own code. */
export type SegmentCodes = Record<string, string> | string[]

/** Which services answer at the domain's address, and which ones at the tenant's data centre. */
export interface ApiDomains {
  domain?: { domainCode?: SegmentCodes; domainUrl?: string }
  multidata?: { multidataCode?: SegmentCodes; multidataUrl?: Record<string, string> }
}

/** Hosts of the client's configuration that the service may change while the client runs. */
export interface AppDomains {
  dovHost: string
  vltSsoHost: string
  [name: string]: string
}

/** The fields of the context that pages may set. */
export interface SharedContext {
  apiDomains: ApiDomains
  appDomains: AppDomains
  spaceList: { array: { tenantId: string; [field: string]: unknown }[]; [key: string]: unknown }
  userInfo: UserInfo | null
  tenantId: string
  spaceId: string
  /** Address of the theme's style sheet. */
  themeLink: string
  /** Alias of the language: "zh_CN". */
  locale: string
  /** Page zoom; the empty text counts as 1. */
  zoomFactor: number | ''
}

/** What pages read of the context. */
export interface ContextData extends SharedContext {
  version: string
  buildVersion: number
  pcStage: string
  frontendEnvironment: string
  backendStage: string
  logPath: string
  logDebug: number
  logLevel: number
}

export interface VersionInfo {
  version: string
  buildVersion: number
  stage: string
  platform: string
  arch: string
  logLevel: number
  logDebug: number
}

/** What a page knows of itself before its own code runs. */
export interface BrowserInfo {
  browserMode: number
  /** Kind bit and carrier bit: 8208 for a browser window. */
  browserType: number
  webContentsId: number
  /** The page of the window that holds this one; its own id for a window's page. */
  ownerWebContentsId: number
  /** 0 while there is no main window. */
  mainWebContentsId: number
  partition: string
  /** Views alone. */
  ownerWindowId?: number
  /** Windows alone. */
  windowId?: number
}

export interface PageLocation {
  href?: string
  hash?: string
  query?: Record<string, string | number | boolean | undefined>
}

/** Native options of a window, as far as pages choose them. */
export interface NativeArguments extends Partial<Bounds> {
  minWidth?: number
  minHeight?: number
  maxWidth?: number
  maxHeight?: number
  title?: string
  transparent?: boolean
  frame?: boolean
  resizable?: boolean
  maximizable?: boolean
  minimizable?: boolean
  fullscreenable?: boolean
  alwaysOnTop?: boolean
  skipTaskbar?: boolean
  hasShadow?: boolean
  backgroundColor?: string
  type?: string
  webPreferences?: { partition?: string }
}

/** What else the maker of a window says. */
export interface CreateOptions {
  /** False keeps the window hidden. */
  show?: boolean
  location?: PageLocation
  /** Tells windows of one kind apart. */
  bzid?: string
  showLoading?: LoadingMode
  metaData?: Record<string, unknown>
}

export interface CreateViewOptions {
  url?: string
  userAgent?: string
  mainWebContentsId?: number
  location?: PageLocation
  postData?: PostBody
  httpReferrer?: string
  metaData?: Record<string, unknown>
  storage?: LeftStorage
}

/** What the first document of a site finds in its storage. */
export interface LeftStorage {
  origin: string
  /** Stays with the site. */
  local?: SessionStorageSnapshot
  /** Stays with the tab. */
  session?: SessionStorageSnapshot
}

export interface PostBody {
  contentType?: string
  data?: string
  /** In its place: the number by which the shell keeps what a page's form sends. */
  kept?: number
}

/** How a window stands, as its page hears it after each change. */
export interface WindowPlacement {
  maximize: boolean
  bounds: Bounds
}

/** A page's wish to open a window: its owner decides what becomes of it. */
export interface OpenWindowRequest {
  url: string
  frameName?: string
  features?: string
  disposition?: BrowserDisposition
  referrer?: string
  postBody?: PostBody
  partition?: string
  sourceWebContentsId?: number
  /** False: the page wants it without a click of the user. */
  byUser?: boolean
}

export type DownloadState = 'progressing' | 'completed' | 'cancelled' | 'interrupted'

/** A download as the windows that list downloads keep it. */
export interface DownloadItem {
  id: string
  name: string
  /** Last address of the redirect chain. */
  url: string
  state: DownloadState
  /** Start, epoch milliseconds. */
  time: number
  /** 0 while unknown. */
  total: number
  received: number
  mime: string
  /** Empty until chosen. */
  savePath: string
}

/** A download as the page hears it that asked for it. */
export interface PageDownload {
  name: string
  /** First address of the redirect chain. */
  remote: string
  mime: string
  totalBytes: number
  state: DownloadState
  savePath: string
}

export interface ProcessInfoRow {
  pid: number
  type: BrowserProcessType
  cpu: number | Record<string, unknown>
  memory: Record<string, number>
  creationTime: number
  serviceName?: string
  name?: string
  webContentsId?: number
  browserType?: number
  partition?: string
  title?: string
  virtualMemory?: number
  processMemoryInfo?: Record<string, number>
  v8HeapMemory?: Record<string, number>
}

/** A page and its process. Sizes in kilobytes, but for those of `blinkInternalMemory`, which are bytes. */
export interface ProcessUsage {
  pid: number
  webContentsId: number
  blinkInternalMemory: Record<string, { size: number; [figure: string]: number }>
  blinkMemory: { allocated: number; total: number }
  v8HeapMemory: Record<string, number | boolean>
  cpuUsage: { percentCPUUsage: number; [figure: string]: number }
  processMemoryInfo: { private: number; shared: number; [figure: string]: number }
  creationTime: number | null
  /** Percent with one decimal. */
  cpu?: string
}

/** Something that took long, in milliseconds. */
export interface MeasuredStep {
  id: string | number
  name: string
  duration: number
}

/** What the shell knows of this run. */
export interface RunReport {
  version: string
  startupTime: string
  /** Whole seconds. */
  uptime: string
  reportTime: string
  appPath: string
  frontendEnvironment: string
  backendStage: string
  logDebug: number
  logLevel: string
  hostname: string
  arch: string
  platform: string
  freemem: number
  totalmem: number
  /** JSON. */
  displays: string
  argv: string
  env: [name: string, value: string][]
  memoryData: string
  cpuData: string
  fpsData: string
  mainItems: MeasuredStep[]
  webItems: MeasuredStep[]
  dbItems: MeasuredStep[]
  httpItems: MeasuredStep[]
}

export interface ZoomFactor {
  zoomFactor: number
}

/** Source text → text, and the language's own `id` ("zhs", "en" …) and `alias` ("zh_CN" …). */
export type LanguageTable = Record<string, string>

export interface LogRecord {
  tag?: string
  traceId?: string
  message: string
  extra?: unknown
}

export type SessionStorageSnapshot = Record<string, string>

export interface NetProxySetting {
  /** 1 on, 0 off. */
  useNetProxy: number
  address: string
  port: string | number
  username?: string
  password?: string
}

/** What makes a page that was opened in advance into another. */
export interface PageProgram {
  location?: PageLocation
  css: string[]
  js: string[]
}
