import type { DatabaseTools } from '../host'
import { accounts } from './accounts'
import { conversations } from './conversations'
import { followedMembers } from './followedMembers'
import { groupMembers } from './groupMembers'
import { groups } from './groups'
import { groupSearch } from './groupSearch'

export type * from './records'

/** Conversation summaries, groups and their members, public accounts, followed members. */
export function digest(tools: DatabaseTools) {
  const groupRows = groups(tools)
  return {
    ...conversations(tools),
    ...groupRows,
    ...groupMembers(tools, groupRows),
    ...groupSearch(tools),
    ...accounts(tools),
    ...followedMembers(tools),
  }
}
