/*
 * Finds groups by keyword, by members or by both, within one of two scopes told apart by the group
 * id. The conditions are joined into one SQL statement and their named values merged, so a name
 * used in two places must carry the same value.
 */
import type { DatabaseTools } from '../host'
import { type Statement, allOf, contains, isOneOf } from '../statements'
import { isGiven } from '../values'
import type { FoundGroup } from './records'

interface GroupSearch {
  keyword?: string
  /** Only groups that hold all of them. */
  memberIds?: readonly string[]
}

/**
 * `group1` is inner, `g3` is common.
 */
const inner: Statement = { sql: 'g.id LIKE @scope', values: { scope: 'group%' } }
const common: Statement = { sql: 'g.id NOT LIKE @scope', values: { scope: 'group%' } }

export function groupSearch({ dbClient }: DatabaseTools) {
  /** Groups whose name, or a member's name, holds the keyword. Without a keyword the members alone count. */
  async function search(scope: Statement, { keyword = '', memberIds = [] }: GroupSearch) {
    const text = keyword.trim()
    const members = Array.isArray(memberIds) ? memberIds.filter(isGiven) : []
    if (!text && !members.length) return []
    // Chooses the member whose name is shown: one matching the keyword, or else one of those asked
    // for. A group found by its name alone shows null.
    const named = text ? contains('name', 'keyword', text) : isOneOf('memberId', 'member', members)
    const member = `SELECT name FROM groupMember WHERE groupId = g.id AND ${named.sql}`
    const where = allOf([
      scope,
      members.length > 0 && holdsAll(members),
      text !== '' && `(${contains('g.name', 'keyword', text).sql} OR EXISTS (${member}))`,
    ])
    return dbClient.all<FoundGroup>(
      `SELECT g.name, g.id, g.numberOfMembers, g.groupType, g.members, g.superFlag,
         (${member} LIMIT 1) AS containMemberName
       FROM groupInfo g WHERE ${where.sql}`,
      { ...where.values, ...named.values },
    )
  }

  return {
    /** The groups of the user's own company, and all others. */
    searchInnerGroupsByKeywordAndMemberIds: (given: GroupSearch) => search(inner, given),
    searchCommonGroupsByKeywordAndMemberIds: (given: GroupSearch) => search(common, given),
  }
}

/**
 * `memberIds` must not repeat an id: A and B require two distinct members, and a duplicate would
 * raise the count beyond reach.
 */
function holdsAll(memberIds: readonly string[]): Statement {
  const members = isOneOf('memberId', 'member', memberIds)
  return {
    sql: `g.id IN (SELECT groupId FROM groupMember WHERE ${members.sql}
      GROUP BY groupId HAVING count(DISTINCT memberId) = @memberCount)`,
    values: { ...members.values, memberCount: memberIds.length },
  }
}
