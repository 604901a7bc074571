/*
 * Carries out what can be done to a group's members and to the group itself: removing, promoting,
 * withdrawing, transferring, leaving and dissolving. Each operation hands the group manager the
 * request data and the HTTP function to send it with. After an error, the cached group is looked
 * at to see whether the change has happened anyway, and a lost role or ownership can serve as the
 * reason told. `leaving` is shared state that shows which removals are still running.
 */
import { shallowReactive } from 'vue'
import { lang } from '#common/language'
import { addGroupAdmins, deleteGroupAdmins, deleteGroupMember } from '#http/callbacks/groupMembers'
import { dissolveGroup, exitGroup, transferGroupOwner } from '#http/callbacks/groups'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import { confirm } from '#web/base'
import { isUndone, tellReason, tellUnless } from '#web/shared/reasonOf'
import { saveRecentUseItem } from '#web/shared/recentUse'
import { groupRequest, isGeneralGroup, lostOwnership, lostRole } from '../group/groupRequest'

type Send = (options: object) => void

const groups = () => KWIMCache.getGroupManager()
/**
 * The HTTP functions differ in their option types; the cast lets them share one shape and checks
 * nothing at run time.
 */
const through = (send: unknown) => send as Send
/**
 * True for an empty list as well, because `every` has nothing to fail on.
 */
const haveRole = (group: IMGroup, ids: string[], affiliation: string) =>
  ids.every(id => group.getAffiliation(id) === affiliation)
const isGone = ({ id }: IMGroup) => !groups().get(id)

/** Whom the service is being asked to remove, by group and member. */
const leaving = shallowReactive(new Set<string>())
/**
 * The same person can be on the way out of two groups at once, so the key holds both: group `g1`
 * and member `1001` give `g1 1001`.
 */
const placeOf = (group: IMGroup, member: string) => `${group.id} ${member}`
export const isLeaving = (group: IMGroup, member: string): boolean => leaving.has(placeOf(group, member))

export function removeMember(group: IMGroup, member: string): void {
  const place = placeOf(group, member)
  // A second click while the first request runs sends nothing.
  if (leaving.has(place)) return
  leaving.add(place)
  groups().kickGroupMember({
    ...groupRequest(group),
    handleFun: through(deleteGroupMember),
    member,
    success: () => void leaving.delete(place),
    error(reason?: unknown) {
      // Freed on failure as on success; otherwise the guard above would block every later try for
      // this member.
      leaving.delete(place)
      void tellUnless(
        () => !group.get(member),
        () => lostRole(group),
      )(reason)
    },
  })
}

export const addAdministrators = (group: IMGroup, adminIds: string[]): void =>
  groups().assignmentAdministrator({
    ...groupRequest(group),
    handleFun: through(addGroupAdmins),
    adminIds,
    // The time stamped here is what `administratorsOf` sorts by, so new administrators stand after
    // earlier ones.
    success: () => groups().setAdmins({ id: group.id, adminIds, assignAdminTime: KWIMCache.clock.now() }),
    error: tellUnless(
      () => haveRole(group, adminIds, 'admin'),
      () => lostOwnership(group),
    ),
  })

/** `done` is called when they are ordinary members again. */
export const withdrawAdministrators = (group: IMGroup, adminIds: string[], done = () => {}): void =>
  groups().cancelAdministrator({
    ...groupRequest(group),
    handleFun: through(deleteGroupAdmins),
    adminIds,
    success() {
      groups().cancelAdmins({ id: group.id, adminIds })
      done()
    },
    // If everybody is an ordinary member already, the error is passed over and `done` runs as
    // after a success. The cache needs no change then, since it is what gave the answer.
    async error(reason?: unknown) {
      if (await isUndone(() => haveRole(group, adminIds, 'member'))) tellReason(reason, lostOwnership(group))
      else done()
    },
  })

/**
 * When the transfer did not happen, lost ownership is the first reason considered, and a new owner
 * missing from the group the second.
 */
export const transferGroup = (group: IMGroup, newOwner: string): void =>
  groups().transferChatGroup({
    ...groupRequest(group),
    handleFun: through(transferGroupOwner),
    newOwner,
    isGeneralGroup: isGeneralGroup(group),
    error: tellUnless(
      () => group.owner?.id === newOwner,
      () => lostOwnership(group) ?? (group.get(newOwner) ? undefined : '该成员已不在群中'),
    ),
  })

/**
 * Nothing is sent before the user confirms, and the request data is gathered at that moment. If
 * the group has left the cache by the time of an error, the exit counts as done.
 */
export const leaveGroup = (group: IMGroup) =>
  confirm({
    message: lang('退出后，将不在接收此群的消息'),
    success: () =>
      groups().exitChatGroup({
        ...groupRequest(group),
        handleFun: through(exitGroup),
        isGeneralGroup: isGeneralGroup(group),
        error: tellUnless(() => isGone(group)),
      }),
  })

export const dismissGroup = (group: IMGroup) =>
  confirm({
    message: lang('解散后，其他成员自动退群'),
    success: () =>
      groups().dismissChatGroup({
        ...groupRequest(group),
        handleFun: through(dissolveGroup),
        // A dissolved group is also taken out of the recently used items.
        success: () => void saveRecentUseItem({ isRemove: true, item: { id: group.id } }),
        error: tellUnless(
          () => isGone(group),
          () => lostOwnership(group),
        ),
      }),
  })
