import type {
  ApiDomains,
  CreateViewOptions,
  LanguageTable,
  NativeArguments,
  ZoomFactor,
} from '#constant/records'

/** What else the opener of a tab knows of its page. */
export interface TabArguments extends CreateViewOptions {
  tenantId?: string
  qzId?: string
  /** Of the window that a page wanted: such a tab gets a window of its own. */
  features?: string
  /** The file that the page shows came by message. */
  imFileType?: string | number
  /** The page warns of an address: what a form sends there once the user goes on to it. */
  waitingForm?: Pick<CreateViewOptions, 'url' | 'postData' | 'httpReferrer'>
}

/** A page for a tab of the built-in browser: one on the web, or the name of one of the client's own. */
export interface WebPageInfo {
  /** A tab that is open under it is shown again. */
  uuid?: string
  url?: string
  favicon?: string
  fixedTitle?: string
  nativeArgs?: { webPreferences?: NativeArguments['webPreferences']; others?: NativeArguments }
  customArgs?: TabArguments
  /** As the page had asked for it that wanted the tab. */
  originUrl?: string
  sourceWebContentsId?: number
  /** By this the page that wanted the tab knows it again. */
  proxyId?: string
}

/** What pages tell each other by the kind of their window: channel → content. */
export interface DataSyncContents {
  'dataSync.languages': LanguageTable
  'dataSync.apiDomains': ApiDomains
  'dataSync.ZoomFactor': ZoomFactor
  /** Browser window: a `WebPageInfo`; cast window: what to cast. */
  'dataSync.webPageInfo': unknown
  'dataSync.tencentData': unknown
  'dataSync.imageData': unknown
  /** Address of the video. */
  'dataSync.videoInfo': string
  'dataSync.CollectImage': unknown
  'dataSync.TransferToLibrary': unknown
  'dataSync.todolistData': { type: string; data?: unknown }
  'dataSync.scheduleData': unknown
  /** A window message for a hosted page. */
  'dataSync.sendPostMessage': unknown
}
export type DataSyncChannel = keyof DataSyncContents

export const dataSyncChannels: readonly string[] = [
  'dataSync.languages',
  'dataSync.apiDomains',
  'dataSync.ZoomFactor',
  'dataSync.webPageInfo',
  'dataSync.tencentData',
  'dataSync.imageData',
  'dataSync.videoInfo',
  'dataSync.CollectImage',
  'dataSync.TransferToLibrary',
  'dataSync.todolistData',
  'dataSync.scheduleData',
  'dataSync.sendPostMessage',
] satisfies DataSyncChannel[]
