import type { RunResult } from '#constant/channels/database'
import type { DatabaseTools } from '../host'
import { type Outcome, report } from '../outcome'
import { listOf } from '../values'
import type { FollowedMember } from './records'

/** A new list is stored by deleting the old one first; nobody needs to wait in between. */
export const followedMembers = ({ dbClient, manager }: DatabaseTools) => ({
  async insertFollowMember(given: FollowedMember | readonly FollowedMember[]) {
    if (!given) return
    const data = listOf(given).map(({ memberId, userName, avatar }) => ({
      memberId: String(memberId),
      userName,
      avatar,
    }))
    await report(() => manager.insert({ tableName: 'followMember', data }))
  },

  async deleteFollowMember(outcome: Outcome<RunResult> = {}) {
    await report(() => dbClient.execDelete('DELETE FROM followMember'), outcome)
  },
})
