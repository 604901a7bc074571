import type { MemberPickerResult } from '#common/hostedPages'
import { type Fields, fieldsOf } from '#common/json'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { normalizeSelectedMembers } from '#web/shared/forwarding/targets'

/** Names of the picker's tabs as hosted pages write them. */
const tabs: Record<string, string> = { org: 'deptMember', myteam: 'group', rencent: 'recentChat' }

const mostMembers = 50

/** The answer that hosted pages read. */
function selectionOf(picked: MemberPickerResult, { commentId, sceneType }: Fields) {
  const targets = normalizeSelectedMembers(picked)
  const isGroup = ({ type }: { type?: string }) => type === 'groupchat'
  return {
    code: 200,
    type: 'completePersonnelSelection',
    members: targets
      .filter(target => !isGroup(target))
      .map(({ member_id, memberId, id, name, groupName, avatar, vltUserId }) => ({
        memberId: member_id || memberId || id,
        memberName: name || groupName,
        userName: name || groupName,
        avatar,
        vltUserId,
      })),
    groups: targets.filter(isGroup).map(({ id, gid, groupName, name, groupLogo }) => ({
      imGroupId: id,
      gid,
      groupName: groupName || name,
      groupLogo,
    })),
    messageText: picked.messageText,
    commentId,
    sceneType,
  }
}

/** Waits until the user has picked or cancelled; closing the box is neither. */
export const selectMembersForWeb = ({ data, isOriginal }: { data: Fields; isOriginal?: boolean }) =>
  new Promise<object>((done, fail) => {
    const { webSelectParams, showMessage, limit, isOnlyCurrentSpace, tabsList, haveSelected, ...others } =
      data
    const keys = Array.isArray(tabsList) && tabsList.length ? tabsList.map(String) : ['org', 'myteam']
    const meta = {
      crossTenant: isOnlyCurrentSpace ? (0 as const) : (1 as const),
      tabKeys: keys.map(key => (Object.hasOwn(tabs, key) ? tabs[key]! : key)),
      maxSelectCount: Number(limit) || mostMembers,
      headTitle: lang('选择成员'),
      haveSelected: fieldsOf(haveSelected),
      ...others,
      ...(isOriginal && { includeZeq: 0, memberShowZeq: false }),
      onConfirm: (picked: MemberPickerResult) =>
        done(isOriginal ? { type: 'confirm', data: picked } : selectionOf(picked, data)),
      onCancel: () => done({ type: 'cancel' }),
      ...fieldsOf(webSelectParams),
    }
    pageActions
      .openWebDialog({ resourceType: 'selectMembers', showMessage: Boolean(showMessage), meta })
      .catch(fail)
  })
