import { type NewWindowRequest } from '#constant/events'
import { type PageDownload } from '#constant/records'
import {
  type ChatImage,
  type FileTarget,
  type ImageTextDraft,
  type UploadFile,
  type UploadTarget,
} from './chatUploads'
import { type AppEditorScene, type MeetingSource, type MeetingType } from './constants'
import { logger } from './logger'
import { notBuilt, notBuiltWork } from './notBuilt'
import { type Attributes, type Push, type SpaceRecord } from './records'
import { type StrongDialogCard, type StrongDialogTarget } from './strongDialog'

export interface OpenLinkOptions {
  url: string
  /** Left out, the user's setting decides. */
  use?: 'internalBrowser' | 'systemBrowser'
  partition?: string
  favicon?: string
  title?: string
  /** A second request with the same value shows the tab of the first one. */
  uuid?: string
  customArgs?: Record<string, unknown>
  safeCheck?: boolean
  sourceWebContentsId?: number
  originUrl?: string
}

export interface LaunchOptions {
  url?: string
  moduleType: number
  serviceCode?: string
  appId?: string
  spaceId?: string
  tenantId?: string
  appParams?: Record<string, unknown>
  gid?: string
  imGroupId?: string
  teamName?: string
  timesp?: number | string
  msgCardObj?: Record<string, unknown>
  safeCheck?: boolean
  onBeforeOpen?: (url?: string, originUrl?: string) => void
  onSideBarOpen?: (url: string) => void
}

/** A cast of this screen. Without a code the user enters one. */
export interface CastOptions {
  code?: string
  isAuto?: boolean | number
  isTip?: boolean | number
  requestId?: string
}

export interface AppEditorOptions {
  title: string
  /** The entries to edit. */
  commonAppArr: { serviceCode: string; name: string }[]
  sceneType: (typeof AppEditorScene)[keyof typeof AppEditorScene]
}

export interface NameCardOptions {
  id?: string
  vltUserId?: string
  qzId?: string
  isPrivate?: boolean
  unauthorized?: number
  /** Offers to write to the person. */
  send?: boolean
  /** Called after the card's message button, with the conversation to open. */
  callback?: (target: { id: string; type: string }) => void
}

export interface MenuEntry {
  serviceCode: string
  name: string
  link?: string
}

export interface ErrorBoxOptions {
  title?: string
  message: string
  errorCode?: string
  noCancel?: boolean
}

/** A sensitive action that the user has to confirm on the phone before the service carries it out. */
export interface SafeGuardConfig {
  businessScene: 'CREATE' | 'ADD_MEMBER' | 'GROUP_MUTE' | 'UNKNOWN_RISK_SESSION'
  /** Runs once, after the confirmation. The action sends the key with its own request. */
  callback: (proof: { securityKey: string }) => void | Promise<void>
  /** The dialog closed by itself: by its close button, or after `callback`. */
  closed?: () => void
}

/** At one of the providers of meetings: starts or joins a meeting, or casts this screen to a room. */
export interface MeetingRequest {
  /** Left out, the flow chooses the provider. */
  openType?: (typeof MeetingType)[keyof typeof MeetingType]
  tenantId?: string
  inviteType: number | string
  meetingCode?: number | string
  joinUrl?: string
  roomsCode?: string
  /** Where it was asked for. */
  source?: (typeof MeetingSource)[keyof typeof MeetingSource]
}

/** The service's small web tools, in a box over the page. */
export interface WebDialogOptions {
  url?: string
  resourceType?: 'selectMembers' | 'scheduleEditor' | 'scheduleBusy'
  title?: string
  width?: string
  height?: string
  /** What the tool's page gets. Its functions are called from there. */
  meta?: Record<string, unknown>
  /** Shows a box for a message beside the choice. */
  showMessage?: boolean
  onClose?: () => void
}

/** A conversation that gets what is sent on. A person goes by `member_id`, all others by `id`. */
export interface ForwardTarget {
  id?: string
  member_id?: string
  type?: string
  name?: string
  groupName?: string
  messageText?: string
}

export interface CopiedFile {
  fid: string
  filename: string
  fileext: string
  filesize: number
  filepath: string
}

/** Where a file of a chat belongs. */
export interface FileScope {
  qz_id?: string
  ytenantId?: string
  /** 1: files of the enterprise, 2: personal ones. */
  entityType?: number
}

/** What happened to urgent messages. `callback` gets the cards to show for them, or those to take away. */
export type UrgentChange =
  | { type: 'bedingMsg'; message: object; callback: (cards: StrongDialogCard[]) => void }
  | { type: 'localBeding'; callback: (cards: StrongDialogCard[]) => void }
  | { type: 'beDingRead'; packetIds: string[]; callback: (cards: StrongDialogTarget[]) => void }

/** Loads the function of the feature that owns an action. */
type Owner<Options, Result> = () => Promise<(options: Options) => Result | Promise<Result>>

export function action<Options, Result = void>(name: string, missing = notBuilt) {
  let owner: Owner<Options, Result> | undefined
  let loading: ReturnType<Owner<Options, Result>> | undefined
  /** Once for all: calls that wait for it go on in their order. What failed to load is tried again. */
  function load(found: Owner<Options, Result>) {
    loading ??= found().catch((error: unknown) => {
      loading = undefined
      throw error
    })
    return loading
  }
  /** The log is told of a failure, so that callers need not look at it. */
  const run = async (options: Options): Promise<Result> => {
    if (!owner) return missing(name)
    try {
      return await (
        await load(owner)
      )(options)
    } catch (error) {
      logger.warn({ message: '页面操作失败', extra: { name, error } })
      throw error
    }
  }
  /** The page's composition file names the owner once; it is loaded with the first call. */
  const ownedBy = (found: Owner<Options, Result>) => {
    owner = found
    loading = undefined
  }
  return Object.assign(run, { ownedBy })
}

/** What runs on its own: the user need not know that it is missing. */
export const work = <Options = void, Result = void>(name: string) =>
  action<Options, Result>(name, notBuiltWork)

/** What features ask of each other. Whoever needs a new call adds its line here. */
export const pageActions = {
  openLink: action<OpenLinkOptions>('openLink'),
  launchApp: action<LaunchOptions>('launchApp'),
  showNameCard: action<NameCardOptions>('showNameCard'),
  /** Asks somebody to become a friend. */
  openFriendAskDialog: action<{ id: string }>('openFriendAskDialog'),
  /** What a robot of a group can do, and how it is set up. */
  openRobotDetail: action<{ robotUserId: string; groupId: string }>('openRobotDetail'),
  startBjCast: action<CastOptions>('startBjCast'),
  openApplicationEditor: action<AppEditorOptions>('openApplicationEditor'),
  openNavMenu: action<MenuEntry>('openNavMenu'),
  showErrorBox: action<ErrorBoxOptions>('showErrorBox'),
  openSafeGuardDialog: action<SafeGuardConfig, { close: () => void }>('openSafeGuardDialog'),
  /** Makes the client work for another space, or for the identity there that the record names. */
  switchSpace: action<SpaceRecord>('switchSpace'),
  /** Acts on what a link or another program asks of the client. */
  dispatchCallParams: action<Record<string, unknown> | null>('dispatchCallParams'),
  /** Asks the service what these members are doing; without ids, everyone with a single chat in the list. */
  refreshWorkStatus: work<string[] | undefined>('refreshWorkStatus'),
  /** The tenant's assistants. Nothing when the request was left out or failed. */
  refreshSecretaryList: work<{ force?: boolean } | undefined, unknown[] | undefined>('refreshSecretaryList'),
  refreshRobotList: work<{ force?: boolean } | undefined, unknown>('refreshRobotList'),
  /** A hosted page wants a window of its own. */
  handleWebWindowOpen: action<{ data: NewWindowRequest }>('handleWebWindowOpen'),
  /** How a download of a hosted page goes. */
  onWebDownloadStatus: work<{ data: PageDownload }>('onWebDownloadStatus'),
  /** Whether and how the search box finds issues of the tracker. */
  fetchJiraSearchRules: work('fetchJiraSearchRules'),
  /** Looks for a newer client; the trigger says why. */
  checkUpgradeVersion: work<'OnUserLogin' | 'OnReceiveIM'>('checkUpgradeVersion'),
  /** The main window lost the focus: what is unread from now on makes the tray blink. */
  snapshotUnreadForFlash: work('snapshotUnreadForFlash'),
  clearTrayFlash: work('clearTrayFlash'),
  /** Cards that float over the main window until the user has dealt with them. */
  showStrongDialogs: work<{ dialogVersion?: number; dialogs: StrongDialogCard[] }>('showStrongDialogs'),
  closeStrongDialogs: work<StrongDialogTarget[]>('closeStrongDialogs'),
  closeSpecifiedType: work<string>('closeSpecifiedType'),
  /** Makes the cards of urgent messages. */
  urgentMsgHandle: work<UrgentChange>('urgentMsgHandle'),
  /** Whether reminders of schedules float over the window, too. */
  getSchedulePopSetting: work<void, boolean>('getSchedulePopSetting'),
  /** Somebody calls the user into a meeting, or no longer. */
  handleMeetingDesktopMessage: work<Push>('handleMeetingDesktopMessage'),
  /** Each shows its message at once, with how its upload goes. */
  sendImageMessage: action<{ image: ChatImage; target: UploadTarget }>('sendImageMessage'),
  sendImageTextMessage: action<ImageTextDraft>('sendImageTextMessage'),
  uploadIMFile: action<{ file: UploadFile; target: FileTarget }>('uploadIMFile'),
  /** Each takes up a message again whose upload failed; by its id. */
  retryFileUpload: action<string>('retryFileUpload'),
  retryImageUpload: action<string>('retryImageUpload'),
  retryImageTextMessage: action<string>('retryImageTextMessage'),
  /** Casts this screen, as another program or an assistant asks. */
  castByCommand: work<Attributes>('castByCommand'),
  stopScreenCast: work('stopScreenCast'),

  startVideoMeeting: action<MeetingRequest>('startVideoMeeting'),
  /** Lets the user choose between the kinds of meetings. */
  openMeetingChooser: action<{ inviteType: number | string }>('openMeetingChooser'),
  inviteMember: action<Attributes>('inviteMember'),
  sendZhumuCard: work<Attributes>('sendZhumuCard'),
  tencentMeetingCallback: work<Attributes>('tencentMeetingCallback'),
  /** The provider reports that the user is in a meeting, or has left it: programs that asked for that are told. */
  resolveCliMeetingFromJoin: work<Attributes>('resolveCliMeetingFromJoin'),
  resolveCliMeetingFromLeave: work('resolveCliMeetingFromLeave'),

  openWebDialog: action<WebDialogOptions, { close: () => void }>('openWebDialog'),
  openSchedulePage: action<Attributes>('openSchedulePage'),
  openCreateSchedule: action<{ title?: string }>('openCreateSchedule'),
  /** Makes a task, or an issue of the tracker, of messages. */
  messageToTask: action<{ selectedMsgIds: string[]; qzId?: string }>('messageToTask'),
  messagesToJiraTask: action<{ messages: readonly object[]; message: object }>('messagesToJiraTask'),
  /** The widget of to-dos on the desktop asks for something. */
  todoWidgeHandle: work<{ type: string; data?: unknown }>('todoWidgeHandle'),

  /** Into the transfer list. Answers when the file is there, or with nothing when it will not come. */
  downloadIMFile: action<
    { fileInfo: Attributes; contentType?: number; isSaveAs?: boolean; downloadPath?: string } & FileScope,
    { suffixFileName: string; location: string } | undefined
  >('downloadIMFile'),
  /** Lets the user choose the folder for downloads, and answers with it. Empty when none was chosen. */
  chooseDownloadDirectory: action<{ save?: boolean }, string>('chooseDownloadDirectory'),
  /** Whether the service keeps a large file back. The user has been told. */
  checkLargeFileAccess: action<{ file: Attributes } & FileScope, boolean>('checkLargeFileAccess'),
  /** Each opens a page of the document service. */
  previewFile: action<Attributes>('previewFile'),
  openOnlineEdit: action<Attributes>('openOnlineEdit'),
  /** Whether files may be sent on, downloaded or kept. A refusal rejects; the user has been told, unless it says why. */
  validateFilesForAction: action<
    {
      toValidateData: unknown
      action: '下载' | '转发' | '转存'
      qz_id?: string
      entityType?: number
      showAlert?: boolean
    },
    unknown
  >('validateFilesForAction'),
  /** Lets the user choose to whom something is sent on. */
  pickForwardTargets: action<void, ForwardTarget[]>('pickForwardTargets'),
  /** Copies files for a conversation. Answers with the copies by the ids of their files. */
  forwardFile: action<
    { target: ForwardTarget; source?: object; fids: string[] },
    { fromFidData?: Record<string, CopiedFile> }
  >('forwardFile'),
  mergeForwardWithFiles: action<{
    members: readonly ForwardTarget[]
    messages: readonly object[]
    entity?: object
    title?: string
    id?: string
  }>('mergeForwardWithFiles'),
  /** Sends what the user wrote beside the choice. */
  sendForwardNote: action<ForwardTarget>('sendForwardNote'),
  startLibraryDownload: action<Attributes>('startLibraryDownload'),
  uploadDroppedFilesToLibrary: action<Attributes>('uploadDroppedFilesToLibrary'),
  /** Lets the user choose a folder of the document library for a file, or for what a message holds. */
  saveToLibrary: action<{ entityType?: unknown; groupId?: string; file?: Attributes; message?: object }>(
    'saveToLibrary',
  ),
  /** The picture is a data address. */
  sendImageToTargets: action<{
    targets: readonly { id?: string; member_id?: string; type?: string }[]
    image: string
  }>('sendImageToTargets'),
  sendChatMessagesToWebview: work<Attributes>('sendChatMessagesToWebview'),
}
