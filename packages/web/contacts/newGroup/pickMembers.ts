/*
 * Opens the member picker for the group form and passes the result back through take. It first
 * finds out which tabs the user may see, asking for his own data and the outside people together,
 * and then builds the settings from the present members. The promise ends when the dialog is open,
 * not when somebody has been picked.
 */
import type { MemberPickerResult, WebDialog } from '#common/hostedPages'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { isError, serviceApi } from '#http'
import { useUserStore } from '#web/base'
import { normalizeSelectedMembers } from '#web/shared/forwarding/targets'
import { type LaunchGroupMember, isAiAssistant } from './members'
import { buildOuterUserTabs } from './outerUserTabs'

/** Whom the picker offers. Somebody from another company sees departments and friends alone. */
async function offered(tenantId?: string) {
  // The same key stands in tabKeys and on the custom tab, which ties the two together.
  const uuid = crypto.randomUUID()
  const [reply, customTabs] = await Promise.all([
    serviceApi.pile.getMyInfo(),
    buildOuterUserTabs({ tenantId, uuid }),
  ])
  if (!isError(reply) && Number(reply?.outUserFlag)) return { tabKeys: ['deptMember', 'myFriend'] }
  return {
    tabKeys: ['deptMember', 'member', 'groupMember', 'myFriend', 'teamMember', uuid],
    ...(customTabs.length ? { customTabs } : {}),
  }
}

interface Choice {
  members: readonly LaunchGroupMember[]
  limit: number
  isSuperGroup: boolean
  isWanted: () => boolean
  take: (picked: object[]) => void
}

/** Lets the user change who belongs to the group. Whoever has to stay cannot be taken out there. */
export async function pickMembers(choice: Choice): Promise<WebDialog | undefined> {
  const { members, limit, isSuperGroup } = choice
  const { member_id, tenant_id: tenantId } = useUserStore().userInfo
  const { tabKeys, ...custom } = await offered(tenantId)
  // The requests take time, and the form may have been closed meanwhile.
  if (!choice.isWanted()) return
  // The user has to stay in any group, assistants only in a super group.
  const isRequired = ({ id }: LaunchGroupMember) => id === member_id || (isSuperGroup && isAiAssistant(id))
  return pageActions.openWebDialog({
    resourceType: 'selectMembers',
    meta: {
      crossTenant: 1,
      tabKeys: isSuperGroup ? [...tabKeys, 'assistant'] : tabKeys,
      maxSelectCount: limit,
      headTitle: lang('选择成员'),
      haveSelected: {
        members: members.map(member =>
          isRequired(member) ? { ...member, isRequired: true } : { ...member },
        ),
      },
      ...custom,
      ...(isSuperGroup ? { tenantId } : {}),
      // Runs later, once the user confirms, so take has to check for itself whether the form is
      // still open.
      onConfirm: (picked: MemberPickerResult) => choice.take(normalizeSelectedMembers(picked)),
    },
  })
}
