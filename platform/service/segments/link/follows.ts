/*
 * Keeps the list of people whom a member follows. Both writing routes go through `toggle`, which
 * removes a follow that exists and adds one that doesn't; the reading routes return either bare
 * ids or profiles.
 */
import type { Call } from '../../http/call'
import type { Routes } from '../../http/routes'

const followed = (call: Call) => call.backend.records.list(call.member, 'follow')

function toggle(call: Call, memberId: number) {
  const known = followed(call).find(follow => follow.memberId === memberId)
  // Removing needs no lookup of the person, so a follow can be dropped even when `people` no
  // longer knows the id. Adding does, and an unknown id is ignored.
  if (known) call.backend.records.remove(call.member, 'follow', known.id)
  else if (call.backend.people.get(memberId)) call.backend.records.add(call.member, 'follow', { memberId })
}

/** Members whom one follows specially. */
export const followRoutes: Routes = {
  'GET /especialFollow/pc/getAllEspecialFollowLists': call => ({
    dataList: followed(call).map(({ memberId }) => ({ memberId })),
  }),
  'GET /especialFollow/pc/list': call => ({
    dataList: followed(call).flatMap(({ memberId }) => {
      // Follows whose person isn't found are left out here, so this list can be shorter than that
      // of getAllEspecialFollowLists.
      const member = call.backend.people.get(memberId)
      return member
        ? [
            {
              memberId,
              vltUserId: `u${memberId}`,
              avatar: member.photo,
              userName: member.name,
              dutyName: member.title,
            },
          ]
        : []
    }),
  }),
  'POST /especialFollow/pc/interestOrCancel': call => {
    toggle(call, Number(call.text('memberId')))
    return {}
  },
  'POST /especialFollow/pc/batchAdd': call => {
    const known = new Set(followed(call).map(({ memberId }) => memberId))
    const wanted = call.text('esMids').split(',').map(Number)
    // Ids followed already must be skipped, because `toggle` would unfollow them.
    for (const id of wanted) if (!known.has(id)) toggle(call, id)
    return {}
  },
}
