import { isMember, isRobot } from '#common/ids'
import type { IMMessage } from '#im/cache/messages/message'

/** Who wrote it. */
export const senderOf = ({ from, fromRoster }: Pick<IMMessage, 'from' | 'fromRoster'>) => fromRoster ?? from

/**
 * Whether a member can have made the message up, with all that it brings along. Whoever runs a group can make a robot,
 * and one's own phone sends on what others wrote.
 */
export function isOfMember(message: Pick<IMMessage, 'from' | 'fromRoster'>): boolean {
  const id = senderOf(message)?.id
  return isMember(id) || isRobot(id) || id === 'mobile'
}
