import { notBuiltError } from '#constant/notBuilt'
import type { KWIMChat, ParseMessageBody } from '../types'

export function createMessageManager(_chat: KWIMChat) {
  const parseMessageBody: ParseMessageBody = () => {
    throw notBuiltError('parseMessageBody')
  }
  return { parseMessageBody }
}

export type MessageManager = ReturnType<typeof createMessageManager>
