import { reportUsage } from '#common/shell'
import type { CardPermissions } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import type { MenuContext } from '../records'

/** What a content component can do itself. */
export interface MenuHost {
  copy?: (event?: Event) => unknown
  openSystemBrowser?: (url: string) => void
  addFavEmoji?: () => unknown
  download?: () => unknown
  saveAs?: () => unknown
  sharePubAccountMessage?: (context: MenuContext) => void
  transferText?: () => void
  /** Cards say what they allow. */
  cardPermissions?: () => CardPermissions | null
  /** A part of another message, which has the menu. */
  isPart?: () => boolean
}

/** Overloads, as the components' own `emit` has them. */
export interface ContentEmit {
  (event: 'revokeMessage', id: string): void
  (event: 'onShowMoreOprChanged', selecting: boolean, id?: string): void
}

/** A message, and where its menu was opened. */
export interface MenuSubject {
  message: IMMessage
  narrow: boolean
  entityType?: number
  sourceType?: number
  card: CardPermissions | null
  context: MenuContext
  position?: Event
  host: MenuHost
  emit: ContentEmit
}

/** Tells the usage statistics what is used. */
export const reportUBA = (name: string) => reportUsage({ dtxt: `korvane_${name}` })
