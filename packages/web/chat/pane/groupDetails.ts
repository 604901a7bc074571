import { watch } from 'vue'
import { fieldsOf, textOf } from '#common/json'
import { isError, serviceApi } from '#http'
import { IMGroup } from '#im/cache/groups/group'
import { follow, useBusEvents, useCooperStore } from '#web/base'
import type { OpenChat } from './openChat'

/** Groups with other companies know their space by its number alone. */
async function loadSpace(group: IMGroup): Promise<void> {
  if (!group.isCoopGroup() || !group.spaceId || group.space) return
  const reply = await serviceApi.common.getSpaceInfo({ qzId: group.spaceId })
  if (isError(reply) || !reply) return
  const { shortName, name, qzId, plovikType, qzRoleType, ytenantId } = reply
  group.setSpace({
    name: shortName || name,
    id: String(qzId),
    plovikType,
    qz_role_type: qzRoleType,
    tenantId: ytenantId,
  })
}

/** What the assistant of a large group can do there. */
async function loadAssistantSkill(group: IMGroup): Promise<void> {
  if (!group.superFlag) return
  const request = { groupId: group.getGid(), tenantId: group.ytenantId }
  const reply = await serviceApi.group.getGroupAssistantSkill(request)
  if (!isError(reply)) group.setAssistantSkill({ assistantSkill: fieldsOf(reply) })
}

/** Looks up what settings, cards and applications of the open group need to know of it. */
export function useGroupDetails(openChat: () => OpenChat | undefined): void {
  const openGroup = () => {
    const group = openChat()?.entity
    return group instanceof IMGroup ? group : undefined
  }

  /** The services that companies have booked for a group of theirs. */
  async function loadServices(): Promise<void> {
    const group = openGroup()
    if (!group?.isCoopGroup()) return
    const store = useCooperStore()
    const hash = textOf(store.getCooperInfo(group.id)?.hash) || undefined
    const reply = await serviceApi.pile.getServiceCodeList({ gid: group.getGid(), hash })
    if (!isError(reply) && reply?.groupServiceList?.length) store.update_cooper({ ...reply, gid: group.id })
  }

  watch(
    [openChat, () => follow(openGroup())?.groupType, () => follow(openGroup())?.superFlag],
    async () => {
      const group = openGroup()
      if (!group) return
      void loadServices()
      await loadSpace(group)
      await loadAssistantSkill(group)
    },
    { immediate: true },
  )
  useBusEvents({ refreshServiceCodeList: () => void loadServices() })
}
