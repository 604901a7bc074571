/*
 * Invites people to a group: loads the whole group, checks for room, opens a picker, sorts the
 * picks into members and assistants, passes the security check and then adds them. `isWanted` is
 * asked again after the waits, because the user may have left the panel meanwhile. People kept out
 * by a failure are stored by group and come back preselected in its next picker. A failed call
 * counts as success if the group has grown all the same.
 */
import { $eventbus } from '#common/eventbus'
import type { MemberPickerResult } from '#common/hostedPages'
import { isRobot } from '#common/ids'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isError, serviceApi } from '#http'
import { addGroupMembers } from '#http/callbacks/groupMembers'
import { insist } from '#http/insist'
import type { IMGroup } from '#im/cache/groups/group'
import { Toast, useUserStore } from '#web/base'
import { type SelectedTarget, normalizeSelectedMembers } from '#web/shared/forwarding/targets'
import { isUndone, reasonOf, tellReason } from '#web/shared/reasonOf'
import { groupRequest } from '../group/groupRequest'
import { wholeGroup } from './wholeGroup'

const usualMaximum = 500

interface Invited {
  members: string[]
  assistants: string[]
  people: SelectedTarget[]
}

/** Whom a failure has kept out. The next picker begins with them, so that nobody looks for all of them again. */
const keptOut = new WeakMap<IMGroup, SelectedTarget[]>()

/**
 * Hands the list out once: it is deleted on reading, and a later failure has to store it anew.
 * Those who have joined the group in the meantime drop out.
 */
function takeKeptOut(group: IMGroup): SelectedTarget[] {
  const people = keptOut.get(group) ?? []
  keptOut.delete(group)
  return people.filter(({ member_id = '' }) => !group.get(member_id))
}

/** Everybody goes by the id of the unified identity. Who belongs to the group already is not invited again. */
export function invitedOf(picked: MemberPickerResult): Invited {
  const invited: Invited = { members: [], assistants: [], people: [] }
  for (const person of normalizeSelectedMembers(picked)) {
    const { isRequired, isDigitalStaff, vltUserId } = person
    // Present members were given to the picker as required and come back with the picks; here they
    // are left out, as is anybody without a `vltUserId`.
    if (isRequired || !vltUserId) continue
    // The flag may come as a number or a string, so 1 and '1' both lead to the assistants.
    invited[Number(isDigitalStaff) === 1 ? 'assistants' : 'members'].push(vltUserId)
    invited.people.push(person)
  }
  return invited
}

/**
 * `isRequired` marks them as present members, which is how `invitedOf` tells them from new picks.
 * Robots are not listed.
 */
const chosenAlready = (group: IMGroup) =>
  group.array
    .filter(({ id }) => !isRobot(id))
    .map(({ id, roster }) => ({
      member_id: id,
      userName: roster?.name ?? '',
      avatar: roster?.photo ?? '',
      isRequired: true,
      type: 'roster',
    }))

/**
 * A cooperation group without `superFlag` gives an empty tenant; otherwise the tenant of the space
 * goes before that of the group.
 */
const tenantOf = (group: IMGroup) =>
  group.isCoopGroup() && !group.superFlag ? '' : group.space?.tenantId || group.ytenantId || ''

/** Whom the picker offers. Only groups across companies take friends, and people from outside. */
async function offered(group: IMGroup, isOutMember: boolean) {
  const last = group.superFlag ? ['assistant'] : []
  if (!group.isCoopGroup()) return { tabKeys: ['deptMember', 'member', 'groupMember', ...last] }
  if (isOutMember) return { tabKeys: ['deptMember', 'myFriend', ...last] }
  // The fresh id ties the custom tabs to their place among the tab keys.
  const uuid = crypto.randomUUID()
  const { tenant_id: tenantId } = useUserStore().userInfo
  const customTabs = await pageActions.buildOuterUserTabs({ tenantId, uuid })
  return {
    tabKeys: ['deptMember', 'member', 'groupMember', 'myFriend', uuid, ...last],
    ...(customTabs.length ? { customTabs } : {}),
  }
}

async function invite(group: IMGroup, invited: Invited, securityKey: string) {
  const { members, assistants, people } = invited
  // Taken before the request, since success may have to be judged by growth: with 12 members
  // before and 14 after an error, the invitation went through.
  const before = group.length
  const tellAssistants = () => {
    if (assistants.length) $eventbus.$emit('assistantListUpdate', { groupId: group.id })
  }
  await addGroupMembers({
    ...groupRequest(group),
    vltUserIdList: members,
    assistantUserList: assistants,
    securityKey,
    success(reply) {
      Toast(reasonOf(reply))
      tellAssistants()
    },
    async error(err) {
      logger.error({ message: '邀请群成员失败', extra: { err } })
      // Not undone means that the members came in although the answer failed, so nothing is told
      // and nobody is kept for the next picker.
      if (!(await isUndone(() => group.length > before))) return tellAssistants()
      keptOut.set(group, people)
      tellReason(err, '邀请群成员失败')
    },
  })
}

/**
 * Some companies want every new member confirmed on the phone, which ends with the panel. Otherwise whoever was chosen is
 * invited, wherever the user has gone since.
 */
async function inviteSafely(group: IMGroup, invited: Invited, isWanted: () => boolean) {
  const { gid, qz_id: space } = groupRequest(group)
  const safeGuardRes = await insist(() =>
    serviceApi.group.checkSecurityPopup({
      qzId: Number(space),
      scene: 'ADD_MEMBER',
      gid,
      addVltUserIdList: [...invited.members, ...invited.assistants],
    }),
  )
  if (isError(safeGuardRes)) {
    logger.error({ message: '选人组件检测安全弹窗失败', extra: { safeGuardRes } })
    // Nobody has been added yet at this point, so everyone chosen is kept.
    keptOut.set(group, invited.people)
    return tellReason(safeGuardRes)
  }
  // Without a popup there is no key, and the invitation goes ahead even if the user has left the
  // panel.
  if (!safeGuardRes?.needPopup) return invite(group, invited, '')
  if (!isWanted()) return Toast(lang('邀请群成员失败'))
  await pageActions.openSafeGuardDialog({
    businessScene: 'ADD_MEMBER',
    // The dialog can outlast the panel, so the wish is checked once more when the key arrives.
    callback: ({ securityKey }) => (isWanted() ? invite(group, invited, securityKey) : undefined),
  })
}

/** Lets the user choose new members, unless `isWanted` says that he has gone elsewhere. */
export async function inviteMembers(
  group: IMGroup,
  { isOutMember, isWanted }: { isOutMember: boolean; isWanted: () => boolean },
): Promise<void> {
  await wholeGroup(group)
  if (!isWanted()) return
  const maximum = group.maxUsers || usualMaximum
  // Room for one more is enough: with a maximum of 500, a group of 499 passes and one of 500 is
  // refused. When `maxUsers` is 0 the usual maximum applies and the toast names no number.
  if (group.length + 1 > maximum) return void Toast(`${lang('成员人数以达到上限')}${group.maxUsers || ''}`)
  const tabs = await offered(group, isOutMember)
  if (!isWanted()) return
  await pageActions.openWebDialog({
    resourceType: 'selectMembers',
    meta: {
      ...tabs,
      crossTenant: group.isTenantGroup() ? 0 : 1,
      tenantId: tenantOf(group),
      maxSelectCount: maximum,
      headTitle: lang('选择成员'),
      haveSelected: { members: [...chosenAlready(group), ...takeKeptOut(group)] },
      // Returns without waiting; picks that hold only present members send nothing.
      onConfirm(picked) {
        const invited = invitedOf(picked)
        const isNobody = !invited.members.length && !invited.assistants.length
        if (!isNobody && isWanted()) void inviteSafely(group, invited, isWanted).catch(() => {})
      },
    },
  })
}
