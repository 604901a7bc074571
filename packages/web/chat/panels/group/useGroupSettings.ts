/*
 * Derives the user's role in a group, the kind of the group and the rules for opening name cards
 * and pages from the current entity. The flags are computed values that read the group through
 * `follow`; the functions beside them read the entity when they are called. The isolation rule
 * also stands alone, for callers that hold a group but not the composable.
 */
import { computed } from 'vue'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { tenantDataCenterUrl } from '#http'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'
import { follow } from '#web/base'
import { showPerson } from '#web/message/row/openNameCard'

/** In isolate mode members see no more of each other than their names; the owner sees them all. */
export const isIsolated = (group: IMGroup, id: string): boolean =>
  group.isPrivate && id !== KWIMCache.chat.getUserID() && !group.isMyselfOwner()

export const openMemberCard = (group: IMGroup, id: string): void =>
  showPerson(id, id !== KWIMCache.chat.getUserID(), isIsolated(group, id))

/** What the user is in a group, and what kind of group it is. */
export function useGroupSettings(entity: () => IMGroup) {
  // Calls `entity()` inside the computed, so that a panel given another group gets flags for that
  // one.
  const known = <Value>(read: (group: IMGroup) => Value) => computed(() => read(follow(entity())))
  const isInnerGroup = known(group => group.isInnerGroup())
  const isCooperationGroup = known(group => group.isCoopGroup())
  const isProjectGroup = known(group => group.isProjectGroup())
  return {
    isOwner: known(group => group.isMyselfOwner()),
    isAdmin: known(group => group.isManagedByMyself()),
    isInnerGroup,
    isCooperationGroup,
    isProjectGroup,
    isCompanyGroup: known(group => group.isCompanyGroup()),
    mayManageRobots: known(group => group.mayManageRobots()),
    mark: computed(() => {
      // The order decides: a group that is both inner and project is marked as inner. What fits
      // none of the three kinds falls through to '普通群'.
      if (isInnerGroup.value) return lang('内部群')
      if (isProjectGroup.value) return lang('项目群')
      return lang(isCooperationGroup.value ? '协作群' : '普通群')
    }),
    isIsolated: (id: string) => isIsolated(entity(), id),
    openNameCard: (id: string) => openMemberCard(entity(), id),
    getWebviewUrl: (url: string) => tenantDataCenterUrl(url, entity().ytenantId),
    openBeside: (url: string) => $eventbus.$emit('openRightWebview', { url }),
  }
}
