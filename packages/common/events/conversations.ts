import type { CategoryMember, ConversationCategory } from '../records'

/** What a summary is made of: a conversation, or its messages after `startVersion` up to `endVersion`. */
export interface ConversationSession {
  chatId: string
  type: string
  name?: string
  startVersion?: number
  endVersion?: number
}

/** By the conversation's id. */
export type ConversationSessions = Record<string, ConversationSession>

/** Asks the open list for its conversations; an empty list of members means all. */
export type SessionRequest = [
  callback: ((sessions: ConversationSessions, allSessions: ConversationSessions) => void) | undefined,
  kind: 'today' | 'unread' | (string & {}),
  members?: CategoryMember[],
]

export interface ConversationsEvents {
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
    group: {
      id: string
      name: string
      allSessions: ConversationSessions
      unreadSessions: ConversationSessions
    },
  ]
  closeGroupDigest: []
  onSwitchDigestPage: []
  getAtMeSession: SessionRequest
  getChatSession: SessionRequest
  getUnreadSession: SessionRequest
  getMyFollowSession: SessionRequest
  getCustomSession: SessionRequest
}
