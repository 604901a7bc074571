/*
 * Asks the service who has read a group message and hands the answer on as roster entries instead
 * of bare ids. For a message with mentions the result is also kept on the cached message, so that
 * message must be known here; for an ordinary one the caller supplies packet, version and group,
 * and nothing is stored.
 */
import { isRobot } from '#common/ids'
import { logger } from '#common/logger'
import { KWIMCache } from '../../cache'
import { rostersOf } from '../parts/people'
import type { MessageSending } from '../records'

/** The service names them by their addresses. */
function membersOf(addresses: string[] = []) {
  // The addresses are cut down to ids first, because the robot check and the roster lookup both
  // work on ids.
  const ids = addresses.map(address => KWIMCache.chat.getJIDUtil().getID(address))
  return rostersOf(ids.filter(id => !isRobot(id)))
}

/** Who has read a message in a group. */
export const readers = (): Pick<MessageSending, 'getMessageReadMem' | 'getNormalMessageReadMem'> => ({
  /** Of a message that mentions somebody. */
  getMessageReadMem({ id, success, error }) {
    // For an unknown id neither callback is called.
    const message = KWIMCache.getMessageManager().get(id)
    if (!message) return
    KWIMCache.chat.getMessageReadMem({
      id,
      to: message.opposite?.id ?? '',
      success({ list, readMem, ...figures }) {
        logger.info({ message: '消息已读未读列表获取：data', extra: { id, readCount: readMem?.length } })
        // A list that the service left out stays undefined and does not turn into an empty one.
        const lists = { list: list && rostersOf(list), readMem: readMem && rostersOf(readMem) }
        message.build({ readStatus: { ...figures, ...lists } })
        success?.(message, message.readStatus)
      },
      error(err) {
        logger.error({ message: '消息已读未读列表获取失败：', extra: { id, err } })
        error?.()
      },
    })
  },

  getNormalMessageReadMem({ packetId, sessionVersion, to, success, error }) {
    // A missing value ends the call silently, without the error callback.
    if (!packetId || !sessionVersion || !to) return
    KWIMCache.chat.getNormalMessageReadMem({
      packetId,
      sessionVersion,
      to,
      success(answer) {
        const { unreadMems, readMems } = answer
        success?.({ ...answer, unreadList: membersOf(unreadMems), readList: membersOf(readMems) })
      },
      error,
    })
  },
})
