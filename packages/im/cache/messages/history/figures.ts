import { logger } from '#common/logger'
import { fromJson } from '#common/json'
import type { ReadFigures } from '#im/client'
import { KWIMCache } from '../../cache'
import type { ReplyInfoUpdate } from '../parts/replyInfo'
import { rostersOf } from '../parts/people'
import type { MessageHistory } from '../records'

type Figures = Pick<MessageHistory, 'getMessageStatRead' | 'getMessageReplyMemList' | 'getMessageReplyMem'>

const messageOf = (id: string) => KWIMCache.getMessageManager().get(id)

/** For an answer that is asked for now. What somebody has read by the time it comes is counted already. */
export function readFigures() {
  const hasChanged = KWIMCache.getMessageManager().readings.begin()
  return (figures: ReadFigures[]): void => {
    for (const readStatus of figures) {
      if (!hasChanged(readStatus.id)) messageOf(readStatus.id)?.build({ readStatus })
    }
  }
}

const takeAnswers = (replyInfo: ReplyInfoUpdate & { id: string }) =>
  messageOf(replyInfo.id)?.build({ replyInfo })

/** How many have read a mention, and who has answered it. */
export const figures = (): Figures => ({
  getMessageStatRead: range => KWIMCache.chat.getMessageStatRead({ ...range, success: readFigures() }),

  /** Done when the stored answers are there; the service's come later. */
  async getMessageReplyMemList({ mucid, packetIds = [], startVersion, endVersion = 0 }) {
    const { chat, database } = KWIMCache
    const rows = packetIds.length ? await database.message.getReplyInfo({ ids: packetIds }) : undefined
    for (const row of rows ?? []) {
      takeAnswers({ ...row, replyMem: (fromJson(row.replyMem) ?? []) as string[] })
    }
    chat.getMessageReplyMemList({
      mucid,
      startVersion,
      endVersion,
      success({ list = [], ts = 0 }) {
        const data = list.map(answers => ({ ...answers, ts, id: answers.packetId }))
        data.forEach(takeAnswers)
        if (data.length) void database.message.updateMessgeReply({ data })
      },
      error: err => logger.warn({ message: '获取消息回复统计失败', extra: { mucid, err } }),
    })
  },

  getMessageReplyMem({ id, mucid, success, error }) {
    if (!id || !mucid) return
    const addresses = KWIMCache.chat.getJIDUtil()
    KWIMCache.chat.getMessageReplyMem({
      packetId: id,
      mucid,
      success: (members = []) => success?.(rostersOf(members.map(member => addresses.getID(member)))),
      error,
    })
  },
})
