import { logger } from '#common/logger'
import type { FileDigest } from '#im/database'
import { KWIMCache } from '../../cache'
import type { MessageHistory } from '../records'

const store = (digests: FileDigest[]) =>
  void KWIMCache.database.message
    .insertFileDigest(digests)
    .catch((err: unknown) => logger.warn({ message: '保存文件摘要失败', extra: { err } }))

/** What an assistant says of the files in a group. */
export const fileDigests = (): Pick<MessageHistory, 'queryFileDigest' | 'updateCacheByFid'> => ({
  /** Done when the stored summaries are there. Those that the service has to be asked for come later. */
  async queryFileDigest(files, tenantId = '') {
    const messages = KWIMCache.getMessageManager()
    const missing = new Map(Object.entries(files))
    const show = (fid: string, fileDigest?: string) => {
      const id = missing.get(fid)
      if (fileDigest && id && messages.get(id)) messages.updateCache({ id, fileDigest })
    }
    const stored = (await KWIMCache.database.message.queryFileDigest([...missing.keys()])) ?? []
    for (const { fid, fileDigest } of stored) {
      show(fid, fileDigest)
      if (fileDigest) missing.delete(fid)
    }
    if (!missing.size) return
    KWIMCache.chat.getFileDigest({
      fids: [...missing.keys()],
      ytenantId: tenantId,
      success({ data = [] }) {
        for (const { fid, summary } of data) show(fid, summary)
        const known = data.filter(({ fid }) => missing.has(fid))
        store(
          known.map(({ fid, summary = '' }) => ({
            fid,
            fileDigest: summary,
            messageId: missing.get(fid)!,
          })),
        )
      },
      error: err => logger.warn({ message: '获取文件摘要失败', extra: { err } }),
    })
  },

  updateCacheByFid(fid, fields) {
    const messages = KWIMCache.getMessageManager()
    const message = messages.filesList.get(fid)
    if (!message) return
    messages.updateCache({ ...fields, id: message.id })
    if (fields.fileDigest) store([{ fid, fileDigest: fields.fileDigest, messageId: message.id }])
  },
})
