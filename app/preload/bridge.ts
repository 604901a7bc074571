import type { PageMessages, ShellMessages, SyncChannels } from '#constant/channels'
import type { UpdateMessage, UpdateSignal } from '#constant/channels/update'
import type { DataSyncChannel, DataSyncContents } from '#constant/dataSync'
import type { ErrorCode } from '#constant/errorCode'
import type { ShellEvents } from '#constant/events'
import type { GuestOptions, GuestView, LargeAnswer, LargeRequest } from '#constant/pageRuntime'
import type { getChannel, ipcChannel } from '#constant/ipcChannel'
import type {
  ApiDomains,
  AppDomains,
  BrowserInfo,
  ContextData,
  ProcessUsage,
  UserInfo,
  VersionInfo,
} from '#constant/records'
import type { DeploymentSettings } from '#constant/deploymentSettings'
import type { GrowlRequest, LocalActions } from '#preload/localActionTypes'
import type { ActionSignatures, Invoke } from '#preload/signatures'

/** What every page of the client finds before its own code runs: the only way to the shell. */
export interface Korvane {
  /** Asks the shell; rejects with its error. Arguments and answers are copies of plain data. */
  readonly invoke: Invoke
  readonly send: SendToShell
  /** To another page, by its id. No answer. */
  sendTo<Channel extends keyof PageMessages>(
    webContentsId: number,
    channel: Channel,
    ...args: PageMessages[Channel]
  ): void
  readonly messaging: Messaging
  readonly context: PageContext
  readonly dataSync: DataSync
  readonly uba: { reportUbaAnalys(event: UsageEvent): void }
  readonly browserInfo: BrowserInfo
  readonly versionInfo: Readonly<VersionInfo>
  readonly ipcChannel: typeof ipcChannel
  readonly getChannel: typeof getChannel
  readonly updater: Updater
  readonly diagnostor: Diagnostor
  /** Covers the page and tells that it could not be loaded. */
  readonly errMash: { show(failure: ShownFailure): void; hide(): void }
  readonly digest: {
    md5(content: string | Uint8Array): string
    sha256(content: string | Uint8Array): string
  }
  loadScript(url: string): Promise<void>
  loadStyle(url: string): Promise<void>
  /** A file of the disk, by its path. Only what is read of it comes into memory. */
  fileOf(path: string): Promise<File>
  /** A request with a large body: others would hold up the shell. */
  sendLarge(request: LargeRequest): Promise<LargeAnswer>
  /** A web view to put among the page's elements. */
  createGuest(options: GuestOptions): GuestView
  /** Adds a member for other page code; throws when the name is taken. */
  namespace(name: string, value: unknown): void
}

interface ShownFailure {
  errorCode: number
  errorDescription: string
  /** In the user's language, which the page may not know yet. */
  title?: string
  again?: string
}

type SendToShell = <Channel extends keyof ShellMessages>(
  channel: Channel,
  ...args: ShellMessages[Channel]
) => void

type MessageListener<Channel extends keyof PageMessages> = (
  event: { channel: string },
  ...args: PageMessages[Channel]
) => void

export interface Messaging {
  on<Channel extends keyof PageMessages>(channel: Channel, listener: MessageListener<Channel>): void
  once<Channel extends keyof PageMessages>(channel: Channel, listener: MessageListener<Channel>): void
  removeListener<Channel extends keyof PageMessages>(
    channel: Channel,
    listener: MessageListener<Channel>,
  ): void
  removeAllListeners(channel: keyof PageMessages): void
  readonly send: SendToShell
  /** Holds up the page until the shell answers. */
  sendSync<Channel extends keyof SyncChannels>(
    channel: Channel,
    ...args: Parameters<SyncChannels[Channel]>
  ): ReturnType<SyncChannels[Channel]>
  readonly invoke: Invoke
  /** Where a dropped or pasted file lies; empty for one that was never on the disk. */
  getPathForFile(file: File): string
}

export interface PageContext {
  getContextData(): Promise<ContextData>
  getApiDomains(): Promise<ApiDomains>
  getAppDomains(): Promise<AppDomains>
  getUserInfo(): Promise<UserInfo | null>
  getLocale(): Promise<string>
  getTenantId(): Promise<string>
  /** Takes away what covers the window while its page starts. */
  closeLoadingView(): void
}

type Sync<Answer> = <Channel extends DataSyncChannel>(
  channel: Channel,
  data: DataSyncContents[Channel],
) => Answer

/** Messages between windows by kind. A channel that is not a data-sync channel throws. */
export interface DataSync {
  /** To every other window whose kind accepts the channel. */
  readonly send: Sync<Promise<void>>
  sendTo<Channel extends DataSyncChannel>(
    webContentsId: number,
    channel: Channel,
    data: DataSyncContents[Channel],
  ): void
  readonly sendToMessager: Sync<void>
  /** These make the window when it is missing and answer its page id. */
  readonly sendToCast: Sync<Promise<number>>
  readonly sendToPreview: Sync<Promise<number>>
  readonly sendToVideoPlayer: Sync<Promise<number>>
  readonly sendToBrowser: Sync<Promise<number>>
  sendToWidget<Channel extends DataSyncChannel>(
    widgetId: string,
    channel: Channel,
    data: DataSyncContents[Channel],
  ): Promise<void>
  /** What it returns ends it. */
  receive<Channel extends DataSyncChannel>(
    channel: Channel,
    handler: (data: DataSyncContents[Channel]) => void,
  ): () => void
}

/** A line of the usage statistics. */
export interface UsageEvent {
  dtxt: string
  ntxt?: string
  en?: string
  servicecode?: string
  servicename?: string
  attrs?: unknown
  txid?: string
}

export interface Updater {
  useIncUpdater(data: { manifest: unknown }): void
  startIncUpgrade(data?: unknown): void
  nextIncUpgrade(data?: unknown): void
  cleanUpdateCache(data?: unknown): void
  sendRendererMessage(signal: UpdateSignal): void
  receiveMainMesssage(handler: (event: { channel: string }, message: UpdateMessage) => void): void
}

export interface DetailItem {
  name: string
  content: string
  children?: { name: string; size: number; content: string }[]
}

/** What a page can measure of itself. */
export interface Diagnostor {
  garbageCollect(webContentsId: number): void
  getProcessUsages(
    ownId: number,
    webContentsIds: readonly number[],
    callback: (usage: ProcessUsage) => void,
  ): void
  getStorageSize(storage: 'localStorage' | 'sessionStorage'): DetailItem
  getTimerCount(): DetailItem
  sizeof(value: unknown, formatted: true): string
  sizeof(value: unknown, formatted?: false): number
  format(bytes: number): string
  btok(value?: number): string
  btom(value?: number): string
  btog(value?: number): string
  showPid(): void
}

type DataOf<Signature> = Signature extends (...args: infer Arguments) => unknown ? Arguments[0] : never
type AnswerOf<Signature> = Signature extends (...args: never[]) => infer Answer ? Awaited<Answer> : never

export interface Reply<Result> {
  action: string
  data?: unknown
  /** Replies of the shell alone. */
  id?: string
  code: ErrorCode
  result?: Result
  error?: string
}

/** Commands and events. */
export interface Renderer {
  /** A page-local action answers at once, and its callback too. */
  cmdAsync<Action extends keyof LocalActions>(
    action: Action,
    data: DataOf<LocalActions[Action]>,
    callback?: (reply: Reply<AnswerOf<LocalActions[Action]>>) => void,
  ): Reply<AnswerOf<LocalActions[Action]>>
  /** Any other action goes to the shell, and the reply to the callback. */
  cmdAsync<Action extends keyof ActionSignatures>(
    action: Action,
    data?: DataOf<ActionSignatures[Action]>,
    callback?: (reply: Reply<AnswerOf<ActionSignatures[Action]>>) => void,
  ): void
  subscribeEvent<Event extends keyof ShellEvents>(event: Event, handler: EventHandler<Event>): void
  /** Without a handler, all of the event. */
  unSubscribeEvent<Event extends keyof ShellEvents>(event: Event, handler?: EventHandler<Event>): void
}
type EventHandler<Event extends keyof ShellEvents> = (event: Event, data: ShellEvents[Event]) => void

/** Logs of a page, written by the shell. Never throws. */
export interface PageLogger {
  debug: PageLog
  info: PageLog
  warn: PageLog
  error: PageLog
}
type PageLog = (
  record: string | { message: string; traceId?: string; extra?: unknown },
  ...values: unknown[]
) => void

/** The names that a page finds among its globals. */
export interface PageGlobals {
  korvane: Korvane
  renderer: Renderer
  logger: PageLogger
  socketLogger: PageLogger
  growl(request: GrowlRequest): void
  /** The client's environment values, as texts. */
  processEnv: Readonly<Record<string, string>>
  /** Addresses and keys of the deployment that this client belongs to. */
  deploymentSettings: DeploymentSettings
}
