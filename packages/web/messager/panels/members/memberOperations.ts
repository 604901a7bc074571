/*
 * Carries out what can be done with a group's members and with the group itself. Each operation
 * hands the group manager the fields from `groupRequest` together with the service call to make,
 * as `handleFun`, and lets `tellReason` report a failure. Leaving and dissolving ask the user
 * first; the others start at once.
 */
import { lang } from '#common/language'
import { addGroupAdmins, deleteGroupAdmins, deleteGroupMember } from '#http/callbacks/groupMembers'
import { dissolveGroup, exitGroup, transferGroupOwner } from '#http/callbacks/groups'
import { KWIMCache } from '#im/cache'
import { type IMGroup } from '#im/cache/groups/group'
import { confirm } from '#web/base'
import { saveRecentUseItem } from '#web/shared/recentUse'
import { groupRequest, isGeneralGroup } from '../group/groupRequest'
import { tellReason } from '../parts/reasonOf'

type Send = (options: object) => void

/**
 * Looked up at each call, not when the module is loaded.
 */
const groups = () => KWIMCache.getGroupManager()
/**
 * Changes the type alone; the function goes through as it is.
 */
const through = (send: unknown) => send as Send

export const removeMember = (group: IMGroup, member: string): void =>
  groups().kickGroupMember({
    ...groupRequest(group),
    handleFun: through(deleteGroupMember),
    member,
    error: tellReason,
  })

export const addAdministrators = (group: IMGroup, adminIds: string[]): void =>
  groups().assignmentAdministrator({
    ...groupRequest(group),
    handleFun: through(addGroupAdmins),
    adminIds,
    // The cached admins change after the service has agreed, so a refusal leaves them untouched.
    // The time is that of the success, not of the request.
    success: () => groups().setAdmins({ id: group.id, adminIds, assignAdminTime: KWIMCache.clock.now() }),
    error: tellReason,
  })

/** `done` is called when they are ordinary members again. */
export const withdrawAdministrators = (group: IMGroup, adminIds: string[], done = () => {}): void =>
  groups().cancelAdministrator({
    ...groupRequest(group),
    handleFun: through(deleteGroupAdmins),
    adminIds,
    // The cache is updated first, so that `done` already finds the members without their rights.
    success() {
      groups().cancelAdmins({ id: group.id, adminIds })
      done()
    },
    error: tellReason,
  })

export const transferGroup = (group: IMGroup, newOwner: string): void =>
  groups().transferChatGroup({
    ...groupRequest(group),
    handleFun: through(transferGroupOwner),
    newOwner,
    isGeneralGroup: isGeneralGroup(group),
    error: tellReason,
  })

export const leaveGroup = (group: IMGroup) =>
  confirm({
    message: lang('退出后，将不在接收此群的消息'),
    // The request is put together after the user agrees, so it carries the token and sign of that
    // moment.
    success: () =>
      groups().exitChatGroup({
        ...groupRequest(group),
        handleFun: through(exitGroup),
        isGeneralGroup: isGeneralGroup(group),
        error: tellReason,
      }),
  })

export const dismissGroup = (group: IMGroup) =>
  confirm({
    message: lang('解散后，其他成员自动退群'),
    success: () =>
      groups().dismissChatGroup({
        ...groupRequest(group),
        handleFun: through(dissolveGroup),
        success: () => void saveRecentUseItem({ isRemove: true, item: { id: group.id } }),
        error: tellReason,
      }),
  })
