import {
  type Attributes,
  type Conversation,
  type Group,
  type Message,
  type Push,
  type Robot,
} from './records'

/** What opens a conversation. Without id and type none is opened. */
export interface GoToMessage {
  id?: string
  type?: string
  /** Scrolls the list to the conversation's row; on unless it says false. */
  stick?: boolean
  status?: string
  opt?: { sessionVersion?: string | number; messageId?: string; appMeta?: Record<string, unknown> }
}

interface SessionEvents {
  logout: [reason?: { unAvailableToken?: boolean }]
  /** The service refused a request because the session has ended there. */
  onValidTokenRequest: []
  onLoginByToken: [shortToken: string]
  login: []
  onTwoFactorAuthResult: [result: Push]
  onkeydown: [event: KeyboardEvent]
  dialogOnKeyDown: [keyCode: number]
  hideDialog: []
  closeMenu: []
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
  toggleChooseOwnness: [show: boolean, left?: number]
  /** A status id edits that status, "add" makes a new one. */
  initOwnness: [status?: string | number]
  cleanLocalData: [push: Push]
  getGroupInfoByImGroupId: [groupIds: string[]]
  checkUserHasCommonTenant: [memberId: string]
  'bus:quitAndInstall': []
  'bus:nextIncUpgrade': []
  shortCutChange: []
}

interface ConversationListEvents {
  updateDigestList: [
    change?: { id?: string; type?: string; stick?: boolean; delay?: number | boolean; cache?: boolean },
  ]
  digestScroll: []
  getGroupInfoList: []
  updateUnreadArr: []
  unreadNumChanged: [totals: { unreadTotalNum: number; unreadAiTotalNum: number }]
  unreadListChange: []
  onSortResult: [result: { outArr: Conversation[]; force?: boolean }]
  onCustonSessionChange: [change: { type: string; id?: string; data?: unknown; isForbidRefresh?: boolean }]
  onUpdateConditions: [category: { id: string; chatIdMap?: Record<string, unknown> }]
  onMayUpdate: [category: unknown]
  onChangeByNet: []
  switchBtmTab: [tabId: string, index?: number, openDigestGroup?: boolean]
  /** A conversation's id and type, or "all". */
  switchList: [id: string, type?: string]
  onMsgSort: [sorting: boolean]
  onTodoSort: [sort: { flag: boolean; commit?: boolean }]
  addCustomSessions: [show: boolean, id?: string, name?: string, conversations?: Conversation[]]
  createCustomGroup: [
    conversation?: Conversation,
    options?: { isQuickEntry?: boolean; btmListLength?: number },
  ]
  onLaterListChange: [change: { type: string; obj?: unknown }]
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
  getAtMeSession: [callback: (list: Conversation[]) => void, kind?: string, list?: Conversation[]]
  getChatSession: [callback: (list: Conversation[]) => void, kind?: string, list?: Conversation[]]
  getUnreadSession: [callback: (list: Conversation[]) => void, kind?: string, list?: Conversation[]]
  getMyFollowSession: [callback: (list: Conversation[]) => void, kind?: string, list?: Conversation[]]
  getCustomSession: [callback: (list: Conversation[]) => void, kind?: string, list?: Conversation[]]
  transparentMessageToCopilot: [push: Push]
}

interface ChatEvents {
  switchMsgWin: [target: { id: string; type: string; status?: string; query?: Record<string, unknown> }]
  'win-focus': []
  messageCurrentUpdated: [change: { type?: string }]
  messageScrollToBtm: [reason?: { type?: string; message?: Message }]
  setUnReadNumBtm: [id: string, received: number, repeated?: number]
  goToLatestMessage: []
  getOfflineMessage: [entry?: unknown, push?: Push]
  saveScrollPosition: []
  onBedingMsg: [conversation: { oppositeId: string }]
  messageContentDownloaded: [change: { data: unknown; changedMsg: Message[] }]
  onReceiveLiveCardMessage: [message: Message]
  onReceiveLiveCardMessageChange: [messageId: string]
  onGroupBannedChanged: [group: Group]
  jump: [
    callback: (() => void) | undefined,
    autoRead: boolean,
    range: unknown,
    place: { goBack?: boolean; messageId: string },
  ]
  onObserveJumpBackMessageDom: [messageId: string, element: unknown]
  multiSelectStatusChanged: [selecting: false]
  replyMessage: [message: Message]
  replyMessageContent: [message: Message]
  cancelReplyMessage: [packetId?: unknown]
  cancelReplyMessageContent: []
  'reEdit-message': [message: Message]
  atSomeBody: [roster: unknown, nickname: string]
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
  enterAtBox: [fallback: unknown]
  fileDownloading: [messageIds: string[]]
  /** "receive" saves the file to the downloads; any other text asks for the folder. */
  downloadFavFile: [objectId: string, way: string]
  openSolitaireDialog: [messageOrGroupId: string]
  openRobotDetailFun: [robotUserId: string]
  onReceivedStreamingData: [messageId: string]
  onStreamViewThoughtChainResponses: [stream: { id: string; responses: unknown }]
  onRenderMarkdownView: [view: { id: string }]
  hasUnknownContent: [messageId: string]
  onChildOpenReq: [button: unknown, messageId: string]
  stopStreaming: [stream: { id: string; stopCb?: () => void }]
}

interface ChatPanelEvents {
  showHistoryRecord: [messageId: string]
  showDetailRecord: [messages: Message[]]
  showAtReplyRecord: [messageId: string]
  showRecordHandler: [message: Message, kind: string]
  openDingDialog: [show: boolean, params?: unknown]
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
  addTransferFile: [
    request: {
      allFiles: unknown[]
      rootFiles: unknown[]
      transferType: number
      sourceType?: string
      success?: (...values: never[]) => void
      error?: (...values: never[]) => void
      progress?: (...values: never[]) => void
    },
  ]
  removeTransferFile: [file: { fid: string; state?: string }]
  retryTransferFile: [fileId: string]
  showTransferFileList: [source?: { callFromBrowser?: boolean }]
  handleWasteData: []
  imFileTransferFinished: [source: unknown]
  libraryRootFileFinished: [record: unknown]
}

interface SearchEvents {
  closeSearchList: [keepText?: true]
  focusSearchInput: [place: { tabType?: string }]
  onSetKeyword: [text: string]
  onFocus: []
  onGlobalSearchKeydown: [event: KeyboardEvent]
  onSelectedTabContent: [tab: unknown, mode?: unknown]
  onViewAggregateMsgGoBack: []
  onSelectedTab: [tab: unknown, mode?: unknown]
  onSaveSearchRecord: [keyword: string]
  onViewAggregateMsg: [search: { text: string }]
  onSendMessageToAgent: [message: { type: string; data: unknown }]
  onRefreshAgentMessage: []
  setgroupIntro: [name: string, id: string, type: string]
  setprojectIntro: [name: string, id: string, type: string]
  setteamIntro: [team: { id: string; name: string; num: number; type: string }]
}

interface TodoAndNoticeEvents {
  onTodoConnect: [reply: { data: unknown }]
  onTodoUpdate: [attributes: Attributes]
  onTodoDone: [todo: unknown, push?: Push]
  onTodoCancel: [detail: unknown]
  onListSort: []
  todoCountChange: [detail: unknown, kind?: 'TODO_DELETE']
  onTodoCategoryCommit: [commit: unknown]
  todoResult: [done: boolean]
  switchNotify: [id: string, type: string]
  onConnect: [reply: { data: unknown; room?: unknown }]
  onNotifySort: [id: string]
  onNotifyUpdate: [id: string]
  notifyStateChange: [attributes: Attributes]
  switchTargetSchedule: [
    target: { teamId?: string; extParams?: unknown; id?: string; date?: string | number },
  ]
  onScheduleStateChange: [record: unknown]
  refreshCalendar: []
  reloadSchedule: [attributes: Attributes]
  buildSchedule: []
  strongDialogCustom: [button: unknown]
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
