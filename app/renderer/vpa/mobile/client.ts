import type { Fields } from '#common/json'
import type { MobileContainer } from '../developer/container'
import type { DictationEvent } from '../speech/dictation'

export type Tell = (answer?: unknown, error?: unknown) => void
interface Answering {
  success?: (answer?: unknown) => void
  fail?: (error?: unknown) => void
}

/** The mobile client's own part of the assistant. */
export interface MobileAssistant {
  getInitParams(tell: Tell): void
  notifyToKorvane(notice: { action: string; data: object }, tell?: Tell): void
  notifyToH5(notice: { message: string }, tell?: Tell): void
  getH5Zip(order: { urlPath: string }, tell: Tell): void
  unZip(order: { zipPath: string; modelId: string | 0; version: string; type: 0 | 1 }, tell: Tell): void
  startRecording(silence: { bosTime: number; eosTime: number }, tell: (event: DictationEvent) => void): void
  stopRecording(): void
  startSpeaking(speech: { text: string }, tell: Tell): void
  stopSpeaking(): void
  setNavBarColor?(bar: { color: string }): void
}

type OfHelper = 'systemType' | 'getInterfaceStyle' | 'getMultiDataCenterConfig' | 'gainUserInfo'
export interface MobileApi extends Pick<MobileContainer, OfHelper> {
  safeArea: { top: number; bottom: number }
  /** What the window was opened with. */
  pageParam: { to?: string; name?: string }
  require(module: string): unknown
  openWin(window: Fields): void
  closeWin(window: object): void
  openChatByUserId(person: { userId: string }): void
  sendEvent(event: { name: string; extra?: unknown }): void
  addEventListener(event: { name: string }, hear: (event?: Fields) => void): void
  hasPermission(asked: { list: string[] }): { granted: boolean }[]
  requestPermission(asked: { list: string[] }, tell: Tell): void
  getSystemInfo(answering: Answering): void
  getUserFontSize(answering: Answering): void
  setPrefs(entry: { key: string; value: string }): void
  setStorage(entry: { key: string; data: string; domain: string; success: () => void }): void
  setStatusBarStyle(bar: { style: 'light' | 'dark' }): void
  vibrateShort(): void
}

/** Other parts of the client, where it has them. */
export type MobileBridge = (name: string, data: object, tell?: Tell) => void
export interface MobilePlace {
  getLocation(question: Answering & { locationLanguage: string }): void
}

export interface MobileClient {
  api: MobileApi
  assistant: MobileAssistant
  bridge?: MobileBridge
  place?: MobilePlace
}

let client: MobileClient | undefined

/** A page that runs in the mobile client finds it around itself. */
export function findMobileClient(): MobileClient | undefined {
  const found = globalThis as { api?: MobileApi; KWZeqBridge?: { call: MobileBridge }; wob?: MobilePlace }
  const assistant = found.api?.require('pemmoLight') as MobileAssistant | undefined
  client = found.api &&
    assistant && { api: found.api, assistant, bridge: found.KWZeqBridge?.call, place: found.wob }
  return client
}

/** None on a desktop. */
export const mobileClient = () => client
