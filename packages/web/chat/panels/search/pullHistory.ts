import { KWIMCache } from '#im/cache'
import { IMDigest } from '#im/cache/digests/digest'
import type { ParsedMessage } from '#im/client'
import { DBManager } from '#im/database'

/** So many versions are asked for at a time. */
const sliceSize = 200

interface Chat {
  id: string
  type: string
}

interface Watch {
  isWanted: () => boolean
  /** In percent, never quite whole. */
  onProgress: (percent: number) => void
}

/** Messages up to a version, once they are stored. */
const readSlice = ({ id, type }: Chat, upTo: number, readedVersion: number) =>
  new Promise<ParsedMessage[]>((resolve, reject) =>
    KWIMCache.getMessageManager().getRemoteMessage({
      id,
      type,
      readedVersion,
      startVersion: Math.max(upTo - sliceSize, 0),
      endVersion: upTo,
      size: sliceSize,
      needStatRead: false,
      success: ({ list }) => void (list.length || resolve([])),
      saveFinish: ({ list }) => resolve(list.filter(message => message !== undefined)),
      saveFailed: () => reject(new Error('the messages could not be stored')),
      error: reject,
    }),
  )

/** The newest version that may be missing here; nothing when all messages since then are stored. */
async function firstMissing(id: string, since: number, newest: number): Promise<number | undefined> {
  const stored = await DBManager.message.getMsgContinuity({ oppositeId: id })
  if (!stored?.isContinuous || stored.maxSessionVersion < newest) return newest
  return stored.minTime <= since ? undefined : Math.min(newest, stored.minSessionVersion)
}

/**
 * Brings the messages of a chat since that time from the service into the local table, the newest first. Answers whether
 * they are all here, and rejects when the service or the table fails.
 */
export async function pullHistory(
  chat: Chat,
  since: number,
  { isWanted, onProgress }: Watch,
): Promise<boolean> {
  const entry = KWIMCache.getDigestManager().get(chat.id)
  const { sessionVersion = 0, dateline = 0, readedVersion = 0 } = entry instanceof IMDigest ? entry : {}
  const first = await firstMissing(chat.id, since, sessionVersion)
  if (first === undefined) return true
  let upTo = first
  while (upTo > 0 && isWanted()) {
    const messages = await readSlice(chat, upTo, readedVersion)
    if (!messages.length) return true
    const oldest = Math.min(...messages.map(message => message.dateline))
    const version = Math.min(upTo, ...messages.map(message => message.sessionVersion))
    if (version <= 1 || oldest <= since) return true
    const part = dateline > since ? (dateline - oldest) / (dateline - since) : (first - version + 1) / first
    if (isWanted()) onProgress(Math.min(Math.max(Math.round(part * 100), 1), 99))
    upTo = version - 1
  }
  return false
}
