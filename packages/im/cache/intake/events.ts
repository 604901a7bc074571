import type { IMEvents } from '#im/client'
import { notBuiltOperations } from '../notBuilt'

/** Handles what arrives: messages, receipts, changes of people, accounts and groups. */
export const eventHandlers = (): Omit<IMEvents, 'onTransparentMessage'> => ({
  ...notBuiltOperations<Omit<IMEvents, 'onTransparentMessage'>>('KWIMCache', [
    'onReceipts',
    'onSubscribe',
    'onRosterFavorited',
    'onRosterUpdated',
    'onMessage',
    'onGroupUpdate',
    'onKickedOutGroup',
    'onTransferGroupOwner',
    'onPubaccountUpdate',
  ]),
  onPresence() {},
})
