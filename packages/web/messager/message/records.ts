import type { IMMessage } from '#im/cache/messages/message'
import type { ReplyRobot } from '../composer/records'

/** What a row gets from the pane, a panel of records or the favourites. */
export interface MessageRowProps {
  id?: string
  message: IMMessage
  type?: 'historyRecord' | (string & {})
  showInterval?: boolean
  /** Without the sender's side, as in panels. */
  narrow?: boolean
  replyRobotList?: ReplyRobot[]
  isMoreOpr?: boolean
  selectedMsgIds?: string[]
  nickName?: string
  entityType?: number
  isClawRobotWindow?: boolean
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
}

export interface MessageContentEvents {
  revokeMessage: [id: string]
  onShowMoreOprChanged: [selecting: boolean, id?: string]
}

/** A button of the bar beside a bubble. */
export interface QuickMenuItem {
  icon: string
  label: string
  action?: (event?: MouseEvent) => void
}

export interface MenuContext {
  received?: boolean
  /** The bar has these already. */
  containForword?: boolean
  containReply?: boolean
}

/** What the row asks of its content. */
export interface MessageContentHandle {
  menuSetting: () => QuickMenuItem[]
  contextMenu: (
    position: { pageX: number; pageY: number },
    context?: MenuContext,
    closeCallback?: () => void,
  ) => void
}
