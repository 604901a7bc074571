import type { IMMessage } from '#im/cache/messages/message'
import type { CardView } from '#im/client'

/** Applications send universal cards, the robots of groups their own. Both have the same views, with small differences. */
export type CardKind = 'universal' | 'robot'

/** What stands above a view: runs of buttons are set apart from the rest. */
export type Neighbour = 'none' | 'isBtn' | 'notBtn'

/** A view as it is drawn. */
export interface CardViewProps {
  content: CardView & { top: Neighbour }
  message: IMMessage
  kind: CardKind
  /** Its place in the card. */
  index: number
  last?: boolean
  hasTitleZone?: boolean
  /** "details" in the panel that shows a card whole. */
  viewType?: string
}
