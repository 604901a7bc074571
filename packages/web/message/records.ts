import type { IMMessage } from '#im/cache/messages/message'
import type { MenuItem } from '#web/base'
import type { ReplyRobot } from './writing/records'
import type { Article } from './articles/articleRecord'

/** What a row gets from the pane, a panel of records or the favourites. */
export interface MessageRowProps {
  message: IMMessage
  /** "historyRecord" in a panel of records, where it says nothing of how the sender is now. */
  type?: 'historyRecord' | (string & {})
  /** Shows the time although the message itself says no. */
  showInterval?: boolean
  /** To be read only, as in panels: everybody stands on the left. */
  narrow?: boolean
  narrowWpsNeedInfo?: Record<string, unknown>
  /** The chat record that the message is a part of. */
  narrowMsgId?: string
  replyRobotList?: ReplyRobot[]
  isMoreOpr?: boolean
  selectedMsgIds?: string[]
  /** The sender's name in the group. */
  nickName?: string
  entityType?: number
  isClawRobotWindow?: boolean
}

export interface MessageRowEvents {
  toggleMsgSelect: [id: string]
  onShowMoreOprChanged: [selecting: boolean, id?: string]
}

/** What every content component gets. */
export interface MessageContentProps {
  message: IMMessage
  narrow?: boolean
  narrowWpsNeedInfo?: Record<string, unknown>
  narrowMsgId?: string
  selectedMsgIds?: string[]
  nickName?: string
  entityType?: number
  /** Absent means yes; rows say false. */
  showCopyBtn?: boolean
  /** 1 in the list of messages that a row has folded. */
  sourceType?: number
}

export interface MessageContentEvents {
  revokeMessage: [id: string]
  onShowMoreOprChanged: [selecting: boolean, id?: string]
}

/** What the menu was opened for. */
export interface MenuContext {
  received?: boolean
  /** The bar beside the bubble has these already. */
  containForword?: boolean
  containReply?: boolean
  /** The first link of the text. */
  openUrl?: string
  /** The part of a voice message that was clicked. */
  part?: 'voiceBottom' | 'voiceTop'
  /** The one of several articles that was clicked. */
  article?: Article
}

/** What the row asks of its content. */
export interface MessageContentHandle {
  /** The bar beside the bubble. */
  menuSetting: () => MenuItem[]
  /** Whether a menu was shown. */
  contextMenu: (
    position: Pick<MouseEvent, 'pageX' | 'pageY'>,
    context?: MenuContext,
    closeCallback?: () => void,
  ) => Promise<boolean>
}
