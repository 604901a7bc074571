import type { Message, Push, Robot } from '../records'

/** A part of a conversation by the versions of its messages. */
export interface MessageRange {
  startVersion: number
  endVersion: number
  size: number
  sessionVersion: number
  searchState?: boolean
  showSessionBox?: boolean
}

export interface ChatEvents {
  switchMsgWin: [target: { id: string; type: string; status?: string; query?: Record<string, unknown> }]
  /** The user has chosen what is open already. */
  writeOn: []
  'win-focus': []
  messageCurrentUpdated: [change: { type?: 'onMessage' | 'onMessageReceived' | 'focus' }]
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
  openSolitaireDialog: [messageOrGroupId: Message | string]
}
