import { lang } from '#common/language'
import { logger } from '#common/logger'
import { decodeEntities } from '#common/text'
import type { Peer } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { IMRoster } from '#im/cache/rosters/roster'
import { isChatRestricted } from '#web/shared/forwarding/executiveMode'
import { shownName } from '#web/shared/shownName'

/** A group without a name is called after its first members. */
function nameOf(entity: Peer): string {
  if (!(entity instanceof IMGroup) || entity.name || !entity.numberOfMembers) {
    return shownName(entity.id, entity.name ?? '')
  }
  return entity.getJointName() || lang('群聊')
}

export const titleOf = (entity?: Peer): string => (entity ? String(decodeEntities(nameOf(entity))) : '')

/** In some groups a person answers the customers when they ask for one: "wait", "start" or "end". */
export const customerStateOf = (entity?: Peer): string | undefined =>
  entity instanceof IMGroup && entity.isCoopGroup() ? entity.manualCustomer : undefined

/**
 * Strangers cannot be written to, nor some of the company's leaders. As long as nobody knows whether somebody is a
 * stranger, the user may write.
 */
export function canSendMsg(entity?: Peer): boolean {
  try {
    if (!(entity instanceof IMRoster) || entity.subscription === 'both') return true
    return entity.hasCommonTenant !== false && !isChatRestricted(entity.id)
  } catch (error) {
    logger.error({ message: 'canSendMsg 计算异常', extra: { error } })
    return true
  }
}

/** What the writer of a message is called in the group. */
export const nickNameOf = (entity: Peer | undefined, { fromRoster, from }: IMMessage): string =>
  (entity instanceof IMGroup && entity.get((fromRoster ?? from)?.id ?? '')?.nickname) || ''
