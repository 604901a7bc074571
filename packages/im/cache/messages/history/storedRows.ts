import type { MarkedMessage } from '#im/database'
import { KWIMCache } from '../../cache'

/** Stored messages of a conversation, the newest first. Fails when they cannot be read. */
export async function storedRows(query: {
  id: string
  startVersion?: number
  endVersion?: number
  size?: number
}): Promise<MarkedMessage[]> {
  let failure: unknown
  const error = (err: unknown) => void (failure = err)
  const rows = await KWIMCache.database.message.getMessageList({ ...query, error })
  if (failure) throw failure
  return rows ?? []
}
