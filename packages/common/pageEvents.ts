import {
  type Attributes,
  type CategoryMember,
  type Conversation,
  type ConversationCategory,
  type Group,
  type Message,
  type Push,
  type Robot,
  type TwoFactorAuthResult,
} from './records'
import { type AddTransferFilePayload, type LiveTransfer } from './transfer'

/** What opens a conversation. Without id and type none is opened. */
export interface GoToMessage {
  id?: string
  type?: string
  /** Scrolls the list to the conversation's row; on unless it says false. */
  stick?: boolean
  status?: string
  opt?: { sessionVersion?: string | number; messageId?: string; appMeta?: Record<string, unknown> }
}

/** A part of a conversation by the versions of its messages. */
export interface MessageRange {
  startVersion: number
  endVersion: number
  size: number
  sessionVersion: number
  searchState?: boolean
  showSessionBox?: boolean
}

/** Asks the open list for its conversations, by their ids; an empty list of members means all. */
type SessionRequest = [
  callback: (sessions: Record<string, unknown>) => void,
  kind: 'today' | 'unread' | (string & {}),
  members?: CategoryMember[],
]

/** What an urgent message is about, and whom it may reach. */
export interface UrgentTarget {
  /** The receiver, in a single chat. */
  default?: string[]
  messageId: string
  sessionVersion?: number
  entityId: string
  type: 'chat' | 'groupchat'
  urgentPermissOpt?: unknown
}

interface SessionEvents {
  /** `reason` is told to whoever did not ask for it. */
  logout: [end?: { unAvailableToken?: boolean; reason?: string }]
  /** The service refused a request because the session has ended there. */
  onValidTokenRequest: []
  onLoginByToken: [shortToken: string]
  login: []
  onTwoFactorAuthResult: [result: TwoFactorAuthResult]
  onkeydown: [event: KeyboardEvent]
  dialogOnKeyDown: [keyCode: number]
  hideDialog: []
  closeMenu: [reason?: unknown]
}

interface FrameEvents {
  goToMessage: [target: GoToMessage]
  changeLanguages: []
  reloadWebContent: []
  onSpaceChanged: []
  toggleBreakLine: [offline: boolean]
  onDestroyComponent: [routeName: string]
  updateRecentUse: []
  onSaveUsedRecord: [applicationId: string]
  onUpdataRecentUsedIdList: [ids: string[]]
  openSettingDialog: [place?: { isAutoAnchor?: boolean; index?: number }]
  closeSysSetDialog: []
  setOpenAtLogin: [on: boolean]
  goToFunctionIntroduce: []
  showUserCard: []
  switchLeftNav: [section: 'APPLICATION' | 'CONTACTS']
  refreshIsShowRedPoint: [show: boolean]
  toggleChooseOwnness: [show?: boolean, left?: string]
  /** A status id edits that status, "add" makes a new one. */
  initOwnness: [status?: string | number]
  /** Something changed at the service. In a group the sender stands beside the room. */
  cleanLocalData: [push: { from: string | { roster: string }; attributes: Attributes }]
  getGroupInfoByImGroupId: [groupIds: string[]]
  checkUserHasCommonTenant: [memberId: string]
  'bus:quitAndInstall': []
  'bus:nextIncUpgrade': []
  shortCutChange: []
}

interface ConversationListEvents {
  /** Brings a row of the conversation list into view, or into being. What changes in the cache is drawn by itself. */
  updateDigestList: [
    row: {
      id?: string
      type?: string
      stick?: boolean
      delay?: number | boolean
      cache?: boolean
      /** A row that the user sees stays where it is. */
      unlessShown?: boolean
    },
  ]
  digestScroll: []
  getGroupInfoList: []
  updateUnreadArr: []
  unreadNumChanged: [totals: { unreadTotalNum: number; unreadAiTotalNum: number }]
  unreadListChange: []
  onSortResult: [result: { outArr: ConversationCategory[]; force?: boolean }]
  onCustonSessionChange: [
    change: {
      type: 'delete' | 'update'
      id: string
      data?: Partial<ConversationCategory>
      isForbidRefresh?: boolean
    },
  ]
  onUpdateConditions: [category: { id?: string; chatIdMap: Record<string, string> }]
  onMayUpdate: [category: ConversationCategory]
  onChangeByNet: []
  switchBtmTab: [tabId: string, index?: number, openDigestGroup?: boolean]
  /** A conversation's id and type, or "all". */
  switchList: [id: string, type?: string]
  onMsgSort: [sorting: boolean]
  /** 1 opens the dialog; closing it may bring a new order. */
  onTodoSort: [sort: { flag?: boolean | number | string; commit?: { resultArr: unknown[] } }]
  addCustomSessions: [show: boolean, id?: string, name?: string, conversations?: CategoryMember[]]
  createCustomGroup: [
    conversation?: CategoryMember,
    options?: { isQuickEntry?: boolean; btmListLength?: number },
  ]
  onLaterListChange: [change: { type: 'add' | 'delete' | 'processed' | 'reload'; obj?: unknown }]
  initLaterCount: [total?: number]
  onUrgentChange: []
  onUpdateFormateTime: []
  updateGroupPhoto: []
  onframeWith: [width: number]
  openGroupDigest: []
  openDigestGroup: [
    group: { id: string; name: string; allSessions: Conversation[]; unreadSessions: Conversation[] },
  ]
  closeGroupDigest: []
  onSwitchDigestPage: []
  getAtMeSession: SessionRequest
  getChatSession: SessionRequest
  getUnreadSession: SessionRequest
  getMyFollowSession: SessionRequest
  getCustomSession: SessionRequest
  transparentMessageToCopilot: [push: Push]
}

interface ChatEvents {
  switchMsgWin: [target: { id: string; type: string; status?: string; query?: Record<string, unknown> }]
  'win-focus': []
  messageCurrentUpdated: [change: { type?: 'onMessage' | 'onMessageReceived' | 'focus' }]
  messageScrollToBtm: [reason?: { type?: 'onMessage'; message?: Message }]
  /** A message came: whether from somebody else, and whether the service has delivered it before. */
  setUnReadNumBtm: [id: string, received: boolean, repeated?: boolean]
  /** In this conversation; without one, in whichever is open. */
  goToLatestMessage: [id?: string]
  getOfflineMessage: [entry?: unknown, push?: Push]
  saveScrollPosition: []
  onBedingMsg: [conversation: { oppositeId: string }]
  messageContentDownloaded: [change: { data: unknown; changedMsg: Message }]
  onReceiveLiveCardMessage: [message: Message]
  onReceiveLiveCardMessageChange: [cardId: string]
  onGroupBannedChanged: [group: Group]
  jump: [
    callback: (() => void) | undefined,
    autoRead: boolean,
    range: MessageRange,
    place: { goBack?: boolean; messageId: string },
  ]
  onObserveJumpBackMessageDom: [messageId: string, element: unknown]
  multiSelectStatusChanged: [selecting: false]
  replyMessage: [message: Message]
  replyMessageContent: [message: Message]
  cancelReplyMessage: [revokedId: string | null]
  /** What was written for this conversation, or for whichever is open, has answered the message. */
  cancelReplyMessageContent: [id?: string]
  'reEdit-message': [message: Message]
  atSomeBody: [roster: { id: string; name?: string }, nickname?: string]
  appendToEditor: [text: string]
  addContent: [text: string]
  sendMessageByAdd: [text: string]
  onSendToRobot: [payload: unknown]
  onGetRobotInfo: [request: { robotId: string; callback: (robot: Robot | undefined) => void }]
  pictureEditFinished: [picture: { imageId: string; path: string }]
  sendExpressionMessage: [sticker: unknown]
  chooseSearchEmoji: []
  updateFavEmoji: []
  addFavEmoji: [sticker: unknown]
  scrollAtBox: [keyCode: number]
  enterAtBox: [fallback?: () => void]
  fileDownloading: [messageIds: string[]]
  /** "receive" saves the file to the downloads; any other text asks for the folder. */
  downloadFavFile: [objectId: string, way: string]
  openSolitaireDialog: [messageOrGroupId: Message | string]
  openRobotDetailFun: [robotUserId: string]
  onReceivedStreamingData: [messageId: string]
  onStreamViewThoughtChainResponses: [stream: { id: string; responses: unknown }]
  onRenderMarkdownView: [view: { id: string }]
  hasUnknownContent: [messageId: string]
  onChildOpenReq: [button: unknown, messageId: string]
  stopStreaming: [stream: { id: string; stopCb?: (stopped: boolean) => void }]
}

interface ChatPanelEvents {
  showHistoryRecord: [messageId: string]
  showDetailRecord: [messages: Message[]]
  showAtReplyRecord: [messageId: string]
  showRecordHandler: [message: Message, kind: 'normalMsg' | 'atMsg' | 'urgentMsg']
  openDingDialog: [show: boolean, params?: UrgentTarget]
  openRightWebview: [page: { url: string; width?: number | string }]
  openLightApp: [
    app: { openType?: unknown; sourceId?: string; id?: string; param?: unknown; tenantId?: string },
  ]
  openRobot: [request: { robot: Robot; sceneOfVpa?: unknown; replyText?: string }]
  openGroupRobotDetails: [message: Message]
  openRobotMessageDeatil: [markup: string]
  onOpenLocalHtml: [params?: unknown]
  openGroupAnnouncement: []
  onRobotChange: [groupId: string, robotId: string, added: boolean]
  onRobotListChange: [robots: Robot[]]
  onGroupRealMemberChange: [groupIds: string[]]
  assistantListUpdate: [group: { groupId: string }]
  iRobotAdded: []
  groupMembersChange: []
  refreshSettings: []
  addClose: []
  addGroupMember: []
  removeGroupMember: [event: Event, member: unknown]
  assignmentAdministrator: [memberIds: string[]]
  saveCheckedOwner: [memberId: string]
  onGroupStickCardUpdate: [groupId: string]
  onUpdateStickCard: [change?: unknown]
  onCloseGroupAnnouncement: [closed: boolean, groupId: string]
  onGetCount: [request: { cb: (count: number) => void }]
  onStickCardCountChange: [count: number]
  closeChatRecord: []
}

interface TransferEvents {
  /** The transfer host keeps the callbacks of a chat's transfer with its first file. */
  addTransferFile: [request: AddTransferFilePayload]
  /** By the service's id; an upload, which has none yet, by its `fileId`. */
  removeTransferFile: [file: { fid: string; state?: string }]
  retryTransferFile: [fileId: string]
  showTransferFileList: [source?: { callFromBrowser?: boolean }]
  handleWasteData: []
  imFileTransferFinished: [source: unknown]
  libraryRootFileFinished: [record: LiveTransfer]
}

interface SearchEvents {
  /** With true the input loses the focus too. */
  closeSearchList: [blur?: boolean]
  focusSearchInput: [place?: { tabType?: string }]
  onSetKeyword: [text: string]
  onFocus: []
  onGlobalSearchKeydown: [event: KeyboardEvent]
  onSelectedTabContent: [tab: string | number, mode?: 'getMore']
  onViewAggregateMsgGoBack: []
  onSelectedTab: [tab: string | number, mode?: 'getMore']
  onSaveSearchRecord: [keyword: string]
  onViewAggregateMsg: [search: { text: string }]
  onSendMessageToAgent: [message: { type: string; data: unknown }]
  onRefreshAgentMessage: []
  setgroupIntro: [name: string, id: string, type: string]
  setprojectIntro: [name: string, id: string, type: string]
  setteamIntro: [team: { id: string; name: string; num: number; type: string }]
}

interface TodoAndNoticeEvents {
  onTodoConnect: [increment: { data: unknown[] }]
  onTodoUpdate: [attributes: Attributes]
  onTodoDone: [todo: unknown, push?: Push]
  onTodoCancel: [detail: unknown]
  onListSort: []
  todoCountChange: [todo: unknown, change?: string]
  onTodoCategoryCommit: [commit: { resultArr: unknown[] }]
  todoResult: [done: boolean]
  switchNotify: [id: string, type: string]
  onConnect: [increment: { data: unknown[]; room: string }]
  onNotifySort: [id: string]
  onNotifyUpdate: [id: string]
  /** Notices were read, here or on another device. */
  notifyStateChange: [attributes: Attributes]
  switchTargetSchedule: [
    target: { teamId?: string; extParams?: unknown; id?: string; date?: string | number },
  ]
  onScheduleStateChange: [record: unknown]
  refreshCalendar: []
  reloadSchedule: [attributes: Attributes]
  buildSchedule: []
  strongDialogCustom: [
    button: {
      data?: { type?: string; id?: string; oppositeId?: string; chatType?: string; sessionVersion?: number }
    },
  ]
}

interface ApplicationEvents {
  onSecretaryMessages: [push: { event: string; data: unknown }]
  onUrgentBedingMsg: [push: { event: string; data: unknown }]
  onCommandDigitalListChange: [attributes: Attributes]
  switchWebviewEvents: [on: boolean]
  specialListener: [record: unknown]
  refreshNavWebview: [page: { serviceCode: string }]
  refreshCommonAppData: []
  addAccountAppSucessRefreshData: []
  addTenantAppSucessRefreshCommonData: []
  refreshRedPointStatus: []
  refreshAdsData: [banners: unknown[], reload?: boolean]
  refreshApplication: []
  refreshIsSuperManageRightOnQzChanged: []
  updateTenantCommonArr: [list: unknown[]]
  removeCommonAppUpdateLocalArr: [index: number]
}

/** Every event of the page's bus with the values that its handlers get. Names are kept as they are written. */
export interface PageEvents
  extends
    SessionEvents,
    FrameEvents,
    ConversationListEvents,
    ChatEvents,
    ChatPanelEvents,
    TransferEvents,
    SearchEvents,
    TodoAndNoticeEvents,
    ApplicationEvents {}
