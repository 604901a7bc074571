import type { Fields } from '#common/json'

interface Answering {
  success?: (answer: unknown) => void
  fail?: (error: unknown) => void
}

interface Toast {
  msg: string
  duration?: number
  location?: string
}

/** What a page for developers uses of the mobile client around it. */
export interface MobileContainer {
  systemType: string
  /** The client's own folder on the phone. */
  boxDir: string
  getInterfaceStyle(): string
  getMultiDataCenterConfig(answering: Answering): void
  gainUserInfo(answering: Answering): void
  getPrefs(entry: { key: string; sync: true }): unknown
  setPrefs(entry: { key: string; value: string }): void
  toast(toast: Toast): void
  alert(message: { title?: string; msg: string }, closed?: () => void): void
  showProgress(progress: { title: string; text: string; modal: boolean }): void
  hideProgress(): void
  ajax(request: Fields, answer: (body?: unknown, error?: unknown) => void): void
  require(module: 'fs'): { rmdirSync(folder: { path: string }): unknown }
}

export interface MobilePlatform {
  getUserVLTInfo(question: Answering & { force: boolean; isEncrypt: boolean }): void
}
