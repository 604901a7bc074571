import { onScopeDispose, ref, watch } from 'vue'
import { whenIdle } from '#common/idle'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import { useBusEvents } from '#web/base'
import { countPeople } from '#web/shared/countPeople'
import type { OpenChat } from './openChat'

/** Knows the members of the open group, whose names stand beside their messages. Gives how many people they are. */
export function useGroupMembers(openChat: () => OpenChat | undefined) {
  const memberNum = ref(0)
  /** By group, as they were counted last: the members come a moment later than the title. */
  const counted = new Map<string, number>()
  let stopWaiting = () => {}
  onScopeDispose(() => stopWaiting())

  function load({ id }: IMGroup): void {
    KWIMCache.getGroupManager()
      .getGroupMembers({ id, success: ({ array }) => takeOver(id, array), error: fail })
      .catch(fail)
  }
  const fail = (error?: unknown) => logger.error({ message: '群成员获取失败', extra: { error } })

  function takeOver(id: string, members: IMGroup['array']): void {
    const group = openChat()?.entity
    if (!(group instanceof IMGroup) || group.id !== id) return
    if (members !== group.array) group.updateMemberList({ members, loadDB: true })
    group.nickName = group.get(KWIMCache.chat.getUserID())?.nickname ?? ''
    // after a failure, only some of them may have come
    memberNum.value = countPeople(group)
    counted.set(id, memberNum.value)
  }

  /** The messages come first. */
  function loadSoon(): void {
    const group = openChat()?.entity
    stopWaiting()
    if (group instanceof IMGroup) stopWaiting = whenIdle(() => load(group))
  }

  watch(
    openChat,
    chat => {
      const group = chat?.entity
      memberNum.value = group instanceof IMGroup ? (counted.get(group.id) ?? countPeople(group)) : 0
      loadSoon()
    },
    { immediate: true },
  )
  useBusEvents({
    onGroupRealMemberChange: ids => void (ids.includes(openChat()?.id ?? '') && loadSoon()),
  })
  return memberNum
}
