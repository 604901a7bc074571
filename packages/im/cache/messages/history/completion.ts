import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../../cache'
import { IMGroup } from '../../groups/group'
import type { IMMessage } from '../message'
import type { HistoryRequest } from '../records'

/** The versions that messages cover: those above the first one up to the other. */
export function rangeOf(messages: readonly IMMessage[]) {
  const versions = messages.map(({ sessionVersion }) => sessionVersion)
  return { startVersion: Math.min(...versions) - 1, endVersion: Math.max(...versions) }
}

export const mentionsIn = (messages: readonly IMMessage[]): IMMessage[] =>
  messages.filter(({ type, data }) => type === CHAT_TYPE.GROUP_CHAT && data.atuser?.length)

/** File → message, for the files of which an assistant makes summaries. */
function summedUpFiles(messages: readonly IMMessage[]): Record<string, string> {
  const files = messages.filter(
    ({ from, data }) =>
      from instanceof IMGroup &&
      from.superFlag &&
      from.isInnerGroup() &&
      data.contentType === MESSAGE_CONTENT_TYPE.FILE &&
      fieldsOf(data.content).fid,
  )
  return Object.fromEntries(files.map(({ id, data }) => [textOf(fieldsOf(data.content).fid), id]))
}

/** The writers who were somewhere else or busy, and should be back by now. */
function returned(messages: readonly IMMessage[]): string[] {
  const now = KWIMCache.clock.now()
  return messages.flatMap(({ fromRoster }) =>
    fromRoster?.workStatus.endTime && fromRoster.workStatus.endTime < now ? fromRoster.id : [],
  )
}

/** Who has answered the mentions among them. Done when what is stored of that is there. */
export async function loadAnswers(loaded: readonly IMMessage[], { id }: HistoryRequest): Promise<void> {
  const packetIds = mentionsIn(loaded).map(message => message.id)
  if (!packetIds.length) return
  try {
    await KWIMCache.getMessageManager().getMessageReplyMemList({ mucid: id, packetIds, ...rangeOf(loaded) })
  } catch (err) {
    logger.warn({ message: '补全历史消息失败', extra: { id, err } })
  }
}

/** What belongs to loaded messages: who is urged to read them, and what is in their files. */
export async function completeMessages(
  loaded: readonly IMMessage[],
  { id, updateWorkStatus }: HistoryRequest,
): Promise<void> {
  if (!loaded.length) return
  const messages = KWIMCache.getMessageManager()
  const files = summedUpFiles(loaded)
  try {
    await messages.filterUrgentMsg(loaded.map(message => message.id))
    if (Object.keys(files).length) {
      await messages.queryFileDigest(files, KWIMCache.getGroupManager().get(id)?.ytenantId)
    }
  } catch (err) {
    logger.warn({ message: '补全历史消息失败', extra: { id, err } })
  }
  messages.getActualOwnness({ updateWorkStatus, memberIds: returned(loaded) })
}
