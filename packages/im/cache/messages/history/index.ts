import type { ChatType } from '#im/client'
import { KWIMCache } from '../../cache'
import type { MessageHistory } from '../records'
import { batches } from './batches'
import { fileDigests } from './fileDigests'
import { figures, readFigures } from './figures'
import { lately } from './lately'
import { updateMessageLiveInfo } from './liveCards'
import { notifications } from './notifications'
import { getNoDigestMessage } from './firstPage'
import { getHistoryMessage } from './pages'
import { getUpdateMessages } from './updates'

/** Older messages, and what belongs to messages: from the local table as far as they are there, else from the service. */
export const messageHistory = (): MessageHistory => ({
  getHistoryMessage,
  getNoDigestMessage,

  getRemoteMessage({
    id,
    type,
    startVersion = 0,
    endVersion = -1,
    readedVersion = 0,
    size,
    success,
    ...options
  }) {
    if (!id) return
    KWIMCache.chat.getHistoryMessage({
      ...options,
      id,
      type: type as ChatType,
      start: 0,
      startVersion,
      endVersion,
      readedVersion,
      size: size || Math.max(endVersion - startVersion, 0),
      statRead: readFigures(),
      success: history => success?.(history),
    })
  },

  getActualOwnness({ updateWorkStatus, memberIds }) {
    if (memberIds?.length) updateWorkStatus?.([...new Set(memberIds)])
  },

  updateMessageLiveInfo,
  getUpdateMessages,
  ...batches(),
  ...fileDigests(),
  ...figures(),
  ...lately(),
  ...notifications(),
})
