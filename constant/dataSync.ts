import { type ApiDomains, type LanguageTable, type ZoomFactor } from '#constant/records'

/** What pages tell each other by the kind of their window: channel → content. */
export interface DataSyncContents {
  'dataSync.languages': LanguageTable
  'dataSync.apiDomains': ApiDomains
  'dataSync.ZoomFactor': ZoomFactor
  /** Browser window: the page to open; cast window: what to cast. */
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
