import { logger } from '#common/logger'
import { KWIMCache } from '../../cache'
import { countOutRevoked } from '../../digests/revocations'
import { persist } from '../../persist'
import type { MessageHistory, UpdateRequest, UpdatedMessages } from '../records'

/** So many messages are asked for at once. */
const SLICE = 100

/** The requests cut into slices, each with one entry for a conversation. */
function slicesOf(requests: readonly UpdateRequest[]): UpdateRequest[][] {
  const wanted = new Map(
    requests.flatMap(({ packetIds, ...rest }) => packetIds.map(id => [id, rest] as const)),
  )
  const messages = [...wanted]
  return Array.from({ length: Math.ceil(messages.length / SLICE) }, (_, slice) => {
    const entries = new Map<string, UpdateRequest>()
    for (const [id, rest] of messages.slice(slice * SLICE, (slice + 1) * SLICE)) {
      const entry = entries.get(rest.chatId) ?? { ...rest, packetIds: [] }
      entry.packetIds.push(id)
      entries.set(rest.chatId, entry)
    }
    return [...entries.values()]
  })
}

/** Messages change after they were sent: cards are filled in, and somebody is urged to read them. */
export const getUpdateMessages: MessageHistory['getUpdateMessages'] = (requests = [], callback, type = 0) => {
  const messages = KWIMCache.getMessageManager()
  const digests = KWIMCache.getDigestManager()
  const addresses = KWIMCache.chat.getJIDUtil()
  for (const list of slicesOf(requests)) {
    const extra = { conversations: list.length, type }
    logger.info({ message: '将从服务器获取消息更新内容: ', extra })
    // the service says but once what has changed
    persist(`getUpdateMessages ${crypto.randomUUID()}`, KWIMCache.chat.getUpdateMessages, {
      list,
      type,
      // a mention that changed while the user was away is still a new one
      readedVersions: Object.fromEntries(
        list.map(({ chatId }) => [
          chatId,
          digests.getConversation(addresses.getID(chatId) ?? '')?.readedVersion,
        ]),
      ),
      success(changed, versions = {}) {
        logger.info({ message: '已从服务器获取消息更新内容: ', extra })
        const answer: UpdatedMessages = {}
        for (const [address, updates] of Object.entries(changed)) {
          countOutRevoked(addresses.getID(address) ?? '', updates)
          answer[address] = updates.map(update => {
            if (!update || !messages.get(update.id)) return update
            // without its sender a message that was cached for itself stays outside of the conversation
            return messages.updateCache({ ...update, from: undefined })
          })
        }
        for (const [address, version] of Object.entries(versions)) {
          const urgent = list.find(({ chatId }) => chatId === address)?.packetIds
          const isRead = urgent?.every(id => messages.urgentRead.has(id))
          digests.getConversation(addresses.getID(address) ?? '')?.resetUrgentVersion(isRead ? 0 : version)
        }
        callback?.(answer)
      },
      error: err => logger.error({ message: '18消息拉取更新拉取失败', extra: { ...extra, err } }),
    })
  }
}
