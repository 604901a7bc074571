import { EVERYBODY } from '#common/ids'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import type { IMGroupMember } from '#im/cache/groups/groupMember'
import { mayMention } from '#web/message/mayMention'
import { mentionName } from './mentions'

export interface Candidate {
  id: string
  name: string
}

const spellings = ({ roster, nickname, nickInitial, nickIntegrated }: IMGroupMember) => [
  roster?.name,
  roster?.initial,
  roster?.integrated,
  nickname,
  nickInitial,
  nickIntegrated,
]

const candidateOf = (member: IMGroupMember): Candidate => ({ id: member.id, name: mentionName(member) })

export const mayMentionEverybody = (group: IMGroup) => group.memberAtAll === true || group.isManagedByMyself()

/** Everybody else of a group, by the spelling of their names. */
export function mentionable(members: readonly IMGroupMember[], replyRobotIds: readonly string[] = []) {
  const me = KWIMCache.chat.getUserID()
  return members
    .filter(({ id }) => id && id !== me && mayMention(id, replyRobotIds))
    .toSorted((one, other) => (one.roster?.integrated ?? '').localeCompare(other.roster?.integrated ?? ''))
}

/** Whom the user may mean. Without a keyword the robots stand first, and everybody above them. */
export function candidatesFor(
  keyword: string,
  members: readonly IMGroupMember[],
  group: IMGroup,
  replyRobotIds: readonly string[] = [],
): Candidate[] {
  if (keyword) {
    const word = keyword.toLowerCase()
    return members
      .filter(member => spellings(member).some(spelling => spelling?.includes(word)))
      .map(candidateOf)
  }
  const isRobot = ({ id }: IMGroupMember) => replyRobotIds.includes(id)
  const people = members.filter(member => !isRobot(member))
  if (!people.length) return []
  const everybody = mayMentionEverybody(group) ? [{ id: EVERYBODY, name: lang('所有人') }] : []
  return [...everybody, ...[...members.filter(isRobot), ...people].map(candidateOf)]
}
