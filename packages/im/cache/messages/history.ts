import { notBuiltOperations } from '../notBuilt'
import type { MessageHistory } from './records'

export const messageHistory = (): MessageHistory =>
  notBuiltOperations<MessageHistory>('MessageCache', [
    'isHistoryEnd',
    'getMsgByBatch',
    'getTodayByBatch',
    'getHistoryMessage',
    'getActualOwnness',
    'queryFileDigest',
    'getNoDigestMessage',
    'updateMessageLiveInfo',
    'getMessageStatRead',
    'getMessageReplyMemList',
    'getMessageReplyMem',
    'getAtMeMessage',
    'getFollowMessage',
    'getRemoteNotify',
    'getRemoteMessage',
    'updateCacheByFid',
  ])
