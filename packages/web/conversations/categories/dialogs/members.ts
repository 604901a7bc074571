/*
 * Translates the members of a conversation group between three shapes: the stored member, the
 * cached peer behind it, and the entries of the picker. What was picked becomes a member to store,
 * and stored members are resolved to peers one by one to fill the picker's lists. The caches in
 * KWIMCache supply names, pictures and group kinds on both ways.
 */
import { textOf } from '#common/json'
import type { CategoryMember } from '#common/records'
import { KWIMCache, type Peer } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { SelectedTarget } from '#web/shared/forwarding/targets'

/**
 * The cache's user id is turned into a string first, since businessId is one and a strict
 * comparison with a number would never match.
 */
const isOwn = ({ businessId, businessType }: CategoryMember) =>
  businessType === 'chat' && businessId === String(KWIMCache.chat.getUserID())

/** Who or what a member of a group stands for. It may have to be asked for first. */
export function peerOf(member: CategoryMember): Peer | undefined | Promise<Peer | undefined> {
  const { businessId: id, businessType } = member
  if (businessType === 'groupchat') {
    // A cached group comes back at once, another one perhaps as a promise, so callers have to
    // await the result.
    return KWIMCache.getGroupManager().get(id) ?? KWIMCache.getGroupManager().getById(id)
  }
  if (businessType === 'pubaccount') return KWIMCache.getPubAccountManager().updateCache({ id })
  // This has to come before the roster, because the user's own id is a 'chat' member like that of
  // anybody else.
  if (isOwn(member)) return KWIMCache.getAssistantManager().updateCache({ id })
  return KWIMCache.getRosterManager().updateCache({ id })
}

const labelOf = (group: IMGroup) => {
  // The first kind that fits wins, and a group of none of these kinds gets an empty label.
  if (group.isInnerGroup()) return 'group'
  if (group.isProjectGroup()) return 'project'
  return group.isCoopGroup() ? 'cooperation' : ''
}

/** Other clients read these, too. */
const groupFields = (group?: Peer) =>
  group instanceof IMGroup
    ? { groupLabel: labelOf(group), superFlag: group.superFlag, sceneGroupLabel: group.groupLabelId }
    : {}

/** The member for somebody who was picked. */
export function memberOf(target: SelectedTarget): CategoryMember | undefined {
  // A vltUserId marks a person even when the type says something else. Without a member_id there
  // is nothing to store, and the result is undefined.
  const { vltUserId, type, member_id: memberId, gid, name, groupName } = target
  if (vltUserId || type === 'chat') {
    return memberId
      ? { businessType: 'chat', businessId: memberId, isAssistant: false, name: textOf(name) }
      : undefined
  }
  const id = target.imGroupId || target.id
  if (!id) return
  // Only the cache is asked here, so a group it does not hold is stored without the label fields.
  const group = KWIMCache.getGroupManager().get(id)
  return { businessType: 'groupchat', businessId: id, gid, name: groupName, ...groupFields(group) }
}

/** What the picker shows as chosen already. */
export async function chosenOf(members: CategoryMember[]) {
  const chosen = { members: [] as object[], groups: [] as object[], collaborationGroups: [] as object[] }
  // Peers are awaited one after the other, which keeps the order of the members within each list.
  for (const member of members) {
    const peer = await peerOf(member)
    const { businessId: id, businessType: type, isAssistant } = member
    // A person without a peer is still listed, with an empty name. Any other member needs an
    // IMGroup as its peer, or it is left out.
    const { name = '', photo: avatar, vltUserId } = (peer ?? {}) as Record<string, unknown>
    const isRequired = true
    if (type === 'chat') {
      const person = { vltUserId, avatar, member_id: id, isRequired, name, userName: name, type, isAssistant }
      chosen.members.push(person)
    } else if (peer instanceof IMGroup) {
      const group = { imGroupId: id, gid: peer.getGid(), id, type, groupType: peer.groupType }
      const list = peer.isInnerGroup() ? chosen.groups : chosen.collaborationGroups
      list.push({ ...group, groupName: name, groupLogo: avatar, isRequired })
    }
  }
  return chosen
}
