import type { DatabaseHost } from './host'

export const MESSAGE_URGENT = 'messageUrgent'
export const GROUP_ROBOT = 'groupRobot'

interface Member {
  id: string | number
  name: string
}

/** What a group without a name is called: its members' names, at most five, without the user's own. */
export function getGroupName(members: unknown, { getUserID }: Pick<DatabaseHost, 'getUserID'>) {
  if (!Array.isArray(members)) return ''
  if (members.length <= 1) return '群聊'
  const own = String(getUserID())
  return (members as Member[])
    .filter(member => String(member.id) !== own)
    .slice(0, 5)
    .map(member => member.name)
    .join('、')
}

/** Both are empty for an empty name. */
export function getSpellName(
  { name }: { name?: string | null },
  { spelling }: Pick<DatabaseHost, 'spelling'>,
) {
  if (!name) return { initial: '', integrated: '' }
  return {
    initial: spelling.getInitial(name).toLowerCase(),
    integrated: spelling.getIntegrated(name).toLowerCase(),
  }
}
