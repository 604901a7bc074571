/*
 * Gives three message operations whose calls throw an error that names the operation called.
 */
import { notBuiltOperations } from '../notBuilt'
import type { MessageUpdates } from './records'

export const messageUpdates = (): MessageUpdates =>
  notBuiltOperations<MessageUpdates>('MessageCache', [
    'mergeMessages',
    'sendMergeFowardMessage',
    'getUpdateMessages',
  ])
