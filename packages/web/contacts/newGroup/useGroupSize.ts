import { computed, shallowRef } from 'vue'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { loadGroupLimits } from '#web/shared/groupLimits'

const fewest = 3
const usualLimit = 50

/** What is wrong with a part of the form: what stands below it, and what a click on the button answers. */
export interface FormFault {
  row: string
  toast: string
}

/** How many members the group may have in the chosen space. */
export function useGroupSize(memberCount: () => number, spaceId: () => string) {
  const limits = shallowRef<Awaited<ReturnType<typeof loadGroupLimits>>>()
  void loadGroupLimits().then(found => (limits.value = found))
  const limit = computed(() => {
    const { tenantId } = KWIMCache.getDigestManager().getSpace(spaceId()) ?? {}
    return limits.value?.(tenantId).maxNum || usualLimit
  })

  const memberFault = computed((): FormFault | undefined => {
    if (memberCount() < fewest) {
      const row = lang('群里人太少啦！至少需要<%=num%>位成员', { num: fewest })
      return { row, toast: lang('请选择至少3人') }
    }
    if (memberCount() <= limit.value) return
    const max = limit.value
    const tooMany = lang('当前租户允许创建的最大群人数为<%=max%>，请重新确认群成员', { max })
    return { row: tooMany, toast: tooMany }
  })

  return { limit, memberFault }
}
