import type { Attributes } from './records'

/**
 * What the client and the web pages that it shows know of each other. Pages of the service are trusted with more
 * than others: `isTrustedPage` of the HTTP services decides.
 */

/** A hosted page, as those see it who answer its requests. */
export interface HostedPage {
  /** Where it is now. What it may have hangs on this, so it is asked at each request. */
  address(): string
  postMessage(record: object): void
  /** Settles a command of the page. What is no plain data arrives empty: send an error's text. */
  callbackValue(messageId: string, answer: { result?: unknown; error?: unknown }): void
  readonly webPartition: string
  /** Empty when the page has the client's own. */
  readonly userAgent: string
  readonly windowOpenArgs?: { refererPage?: string; component?: string; tenantId?: string }
}

/** What a hosted page sends without waiting for an answer. */
export interface HostedMessage {
  type?: string
  data?: unknown
  [field: string]: unknown
}

const hostedRequests = [
  'showUserInfo',
  'WRshowUserInfo',
  'fileDownload',
  'openFile',
  'openFolder',
  'previewFile',
  'downloadFileList',
  'previewPicture',
  'openSelectionComponent',
  'openSchedule',
  'openWin',
] as const
export type HostedRequestType = (typeof hostedRequests)[number]

/** Whether the client itself answers it. All else is for the screen that shows the page. */
export const isHostedRequest = (type: unknown): type is HostedRequestType =>
  hostedRequests.some(known => known === type)

/** The service's small web tools, in a box over the page. */
export interface WebDialogOptions {
  /** Left out for the member picker, which has its own. */
  url?: string
  resourceType?: 'selectMembers' | 'scheduleEditor' | 'scheduleBusy' | ''
  title?: string
  /** Lengths of CSS. */
  width?: string
  height?: string
  /** The opener's selection of several messages ends when the tool has saved. */
  isMultiSelect?: boolean
  /** What the tool's page gets. The picker calls its functions from there. */
  meta?: MemberPickerSettings
  /** Gets the page's messages; the page to answer it, where it expects that. */
  callback?: (message: HostedMessage, page?: HostedPage) => void
  /** Called however it closed. */
  onClose?: () => void
  /** Its own session. */
  partition?: string
  /** Shows a box for a message beside the choice, under the title "选择成员". */
  showMessage?: boolean
  /** What is sent to whom is chosen, in words; stands above that box. */
  sent?: string
  showHeader?: boolean
  showClose?: boolean
  /** A click beside the box closes it, unless this says false. */
  maskClose?: boolean
  /** The hosted page that opened it, and gets what it closes with. */
  fromWebview?: HostedPage
}

export interface WebDialog {
  close(): void
}

/** A tab of the member picker that its opener fills. */
export interface PickerTab {
  title: string
  /** Stands among the tab keys, too. */
  key: string
  /** People, or folders of people. */
  type: 'list' | 'dept'
  withMembers?: boolean
  hasMore?: boolean
  data: object[]
  onLoad?: (folder: Attributes, answer: (people: unknown) => void) => unknown
  onLoadMore?: (folder: Attributes, answer: (people: unknown) => void) => unknown
  onSearch?: (text: string, answer: (found: unknown) => void) => unknown
}

export type PickerTabKey =
  | 'recentChat'
  | 'deptMember'
  | 'member'
  | 'groupMember'
  | 'group'
  | 'collaborationGroup'
  | 'assistant'
  | 'myFriend'
  | 'teamMember'

export interface MemberPickerSettings {
  /** 1: people of all tenants of the user; 0: of one alone. */
  crossTenant?: 0 | 1
  tenantId?: string
  tabKeys?: (PickerTabKey | (string & {}))[]
  maxSelectCount?: number
  headTitle?: string
  /** Ticked from the start, and not to be taken away. */
  haveSelected?: { members?: object[]; groups?: object[]; collaborationGroups?: object[] }
  customTabs?: PickerTab[]
  /** Among the recent chats, those with one person alone. */
  isRecentChatOnlyMember?: boolean
  /** Leaves assistants out of the recent chats. */
  isDeleteFileTransferAssistant?: boolean
  onConfirm?: (result: MemberPickerResult) => void
  /** By the picker's own button. Closing the box calls `onClose` of the dialog alone. */
  onCancel?: () => void
  [field: string]: unknown
}

export interface MemberPickerResult {
  /** What a record holds depends on where it comes from. */
  members?: Attributes[]
  groups?: Attributes[]
  collaborationGroups?: Attributes[]
  depts?: Attributes[]
  /** Of a tab that the opener filled with `checked` marks: its records with them. */
  customTab?: { data?: Attributes[] }[]
  /** What the user wrote beside the choice. */
  messageText?: string
}

/** A light app's panel, as the commands of its app see it. */
export interface LightAppHost {
  /** The conversation that it shows. */
  readonly id: string
  readonly param: Attributes
  sendDataBySubscribeEvent(message: { type: string; data?: unknown }): void
  /** Runs it as soon as the user looks at the app: now, or when he comes back to it. Of several the last one. */
  whenSeen(run: () => void): void
}

/** A message as the secretary's web app reads it. */
export interface SecretaryMessage {
  messageId: string
  /** Kind of content. */
  type: number
  roomId: string
  rosterId: string
  date: number
  /** 1: sent by the user. */
  direction: 0 | 1
  message: string
  sessionVersion: number
  isLargeText: boolean
  largeTextUrl?: string
  largeTextContent?: string
  urgentFlag?: 'beding'
}

export interface DigestMessage {
  msgId: string
  /** 2: text, 18: card. */
  contentType: number
  type: 'chat' | 'groupchat'
  dateline: number
  msgVersion: number
  content: unknown
  senderId: string
  atUser?: (string | undefined)[]
  /** The conversation. */
  id?: string
}

/** A conversation by name. Empty when nobody knows it. */
export interface DigestChat {
  businessId?: string
  businessName?: string
  businessType?: 'chat' | 'groupchat'
  /** The group's picture, or the members that stand in its place. */
  groupAvatar?: { photo?: string; avatars?: string[] }
}

/** Messages of several conversations for summaries, as the assistant's and the secretary's pages read them. */
export interface DigestBatchData {
  groupMessages?: Record<string, { messages: DigestMessage[] }>
  /** Conversations that could not be read. Those without messages are not among them. */
  failed?: string[]
  /** Everybody who wrote, was mentioned or stands in a group's picture. */
  rosters: Record<string, { name?: string; photo?: string }>
  msgGroupInfo?: { id?: string; name?: string; chatList?: DigestChat[] }
  isFirstEnter?: boolean
  isAll?: boolean
  chatList?: DigestChat[]
}
