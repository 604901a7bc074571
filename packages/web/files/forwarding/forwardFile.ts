/*
 * Asks the file service to copy files to where a conversation can open them. The target decides
 * the place: a person, an inner group, a project group or any other group, each with its own set
 * of fields. `buildForwardTarget` adds who forwards and where the files come from.
 */
import type { ForwardTarget } from '#common/actions/forwarding'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'

const toPerson = { fromType: 91, entityType: 2, toQzId: 0 }
const toOtherGroup = { fromType: 92, entityType: 2, toQzId: 0 }

/** Where the file service is to put the copies. */
function placeOf({ id, member_id, type }: ForwardTarget) {
  // A missing type counts as a person, and `member_id` goes before `id`.
  if (type !== 'groupchat') return { ...toPerson, fromId: member_id || id }
  const group = KWIMCache.getGroupManager().get(id ?? '')
  if (group?.isInnerGroup()) return { groupId: group.getGid(), toQzId: group.getSpaceId(), entityType: 1 }
  if (group?.isProjectGroup()) {
    return { projectId: group.businessId, toQzId: group.getSpaceId(), entityType: 1 }
  }
  // Also reached when the cache does not hold the group.
  return { ...toOtherGroup, fromId: id }
}

export const buildForwardTarget = (target: ForwardTarget, source?: object) => ({
  fromQzId: source instanceof IMGroup && source.isInnerGroup() ? source.getSpaceId() : 0,
  memberId: vuexBridge.getLogonUser()?.member_id,
  ...placeOf(target),
})

/** Has the file service make copies for a conversation, which its members may open. */
export async function forwardFile({
  target,
  source,
  fids,
}: {
  target: ForwardTarget
  source?: object
  fids: string[]
}) {
  const reply = await serviceApi.file.forwardFile({ ...buildForwardTarget(target, source), fids })
  // Thrown, so that callers meet a refusal in their `catch` and not as a result.
  if (isError(reply)) throw reply
  return reply
}
