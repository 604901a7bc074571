import type { IMEvents } from '#im/client'
import { onGroupUpdate, onTransferGroupOwner } from './groups'
import { onKickedOutGroup } from './leaving'
import { onMessage } from './messages'
import { onPubaccountUpdate, onRosterFavorited, onRosterUpdated, onSubscribe } from './people'
import { onReceipts } from './receipts'

/** What arrives over the connection changes the cache and the database, and then the page hears of it. */
export const eventHandlers: Omit<IMEvents, 'onTransparentMessage'> = {
  onReceipts,
  onMessage,
  onSubscribe,
  onRosterFavorited,
  onRosterUpdated,
  onPubaccountUpdate,
  onGroupUpdate,
  onTransferGroupOwner,
  onKickedOutGroup,
  onPresence() {},
}
