/*
 * Supplies the operations for sending messages by handing their names to `notBuiltOperations`,
 * under the label `MessageCache`. The type argument ties the result to `MessageSending`; no
 * message is sent here.
 */
import { notBuiltOperations } from '../notBuilt'
import type { MessageSending } from './records'

export const messageSending = (): MessageSending =>
  notBuiltOperations<MessageSending>('MessageCache', [
    'sendTextMessage',
    'sendMessage',
    'sendExpressionMessage',
    'forwardMessage',
    'forwardFileMessage',
    'sendShareFileMessage',
    'forwardSecretaryMessage',
    'sendSecretaryMessage',
    'reSendMessage',
    'operateMessage',
    'getReplyExtend',
    'buildBody',
    'getMessageReadMem',
    'getNormalMessageReadMem',
    'sendAtReply',
    'sendOnlinePacket',
  ])
