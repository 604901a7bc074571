import { clientSession } from '#common/clientSession'
import { fieldsOf, fromJson } from '#common/json'
import { lang } from '#common/language'
import { htmlEscape } from '#common/text'
import { KWIMCache } from '#im/cache'
import { cleanCacheConfirm } from '#web/base/components/cleanCacheConfirm/cleanCacheConfirm'
import type { SelectedTarget } from './targets'

/** The rules hold lists, or texts with commas between the ids. */
const idsOf = (value: unknown) =>
  new Set(
    String(value ?? '')
      .split(',')
      .filter(Boolean),
  )

const readRules = () => fieldsOf(fromJson(clientSession.executiveInfo() ?? ''))

/** A new chat with some of the company's leaders is not for everybody. */
function restriction() {
  const rules = readRules()
  const userIds = idsOf(rules.sendMsgUserIds)
  const memberIds = idsOf(rules.sendMsgMemberIds)
  return ({ member_id = '', vltUserId = '' }: SelectedTarget) => {
    if (!userIds.has(vltUserId) && !memberIds.has(member_id)) return false
    const relation = KWIMCache.getRosterManager().get(member_id)?.rosterType
    return relation !== 'friend' && relation !== 'myself'
  }
}

/** Whether the user may not write to somebody: known by member or user id. */
export function isChatRestricted(id: string): boolean {
  const { sendMsgUserIds, sendMsgMemberIds } = readRules()
  const isListed = idsOf(sendMsgUserIds).has(id) || idsOf(sendMsgMemberIds).has(id)
  return isListed && KWIMCache.getRosterManager().get(id)?.rosterType !== 'friend'
}

export function isAddFriendRestricted(id: string): boolean {
  const { addFriendUserIds, addFriendMemberIds } = readRules()
  return idsOf(addFriendUserIds).has(id) || idsOf(addFriendMemberIds).has(id)
}

/** Goes on with the targets that the user may write to. When some are left out, the user is asked first. */
export function filterExecutiveMembers(
  targets: SelectedTarget[],
  proceed: (allowed: SelectedTarget[]) => void,
) {
  const isRestricted = restriction()
  const restricted = targets.filter(isRestricted)
  if (!restricted.length) return proceed(targets)
  const num = restricted.length
  const name = restricted
    .map(({ member_id = '' }) => KWIMCache.getRosterManager().get(member_id)?.name ?? '')
    .join(',')
  cleanCacheConfirm({
    title: lang('共选<%=total%>人，<%=num%>人已设置高管模式，您要继续转发吗？', {
      total: targets.length,
      num,
    }),
    message: lang('<%=name%><%=num%>人已设置高管模式，您无权发起会话', { name: htmlEscape(name), num }),
    success: () => proceed(targets.filter(target => !isRestricted(target))),
  })
}
