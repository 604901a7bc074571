import type { AppOperations } from '../appCommands'
import { clientOperations } from './clientCommands'
import { conversationOperations } from './conversation'
import { loadSecretaryMessages, loadSecretaryMessagesStartWithMessageId } from './history'
import { openings } from './openings'
import { shareAgentMessage } from './sharing'
import { transTextToVoice } from './speech'
import { getSharedAgentMessageList, getUnreadMsgList } from './summaries'

/** What the secretary's web app may ask of the client. */
export const operations: AppOperations = {
  ...conversationOperations,
  ...clientOperations,
  loadSecretaryMessages,
  loadSecretaryMessagesStartWithMessageId,
  getUnreadMsgList,
  getSharedAgentMessageList,
  shareAgentMessage,
  transTextToVoice,
  ...openings,
}
