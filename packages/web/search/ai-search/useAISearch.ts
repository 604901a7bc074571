import { onScopeDispose, ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { debounceCall } from '#common/calls'
import { newestRequest } from '#common/newestRequest'
import { untilAnswered } from '#http/untilAnswered'
import { isError, serviceApi } from '#http'
import type { TenantSetting } from '#http/todoCenter'
import { useBusEvents, useUserStore } from '#web/base'
import { admitted } from '#web/base/store/session'
import { getCachedSearchAgent } from '../engine/searchAgent'
import { handQuestion, openAgent } from './agentQuestion'

interface Answer {
  success?: (settings: TenantSetting) => void
  error?: (reason: unknown) => void
}

/** The tenant's search agent, which takes the keyword as a question. */
export function useAISearch(keyword: () => string, close: () => void) {
  const user = useUserStore()
  const router = useRouter()
  const staff = shallowRef<Awaited<ReturnType<typeof getCachedSearchAgent>>>()
  const enableAISearch = ref(false)
  const request = newestRequest()
  onScopeDispose(request.drop)

  async function askSettings({ success, error }: Answer) {
    const reply = await serviceApi.todoCenter.getTenantSetting({ tenantId: user.userInfo.tenant_id })
    if (isError(reply)) error?.(reply)
    else success?.(reply ?? {})
  }

  /** Each space has its own; the former one's is gone at once. */
  async function load() {
    const isWanted = request.begin()
    staff.value = undefined
    await admitted()
    const agent = await getCachedSearchAgent(true)
    if (!isWanted()) return
    staff.value = agent
    const success: Answer['success'] = ({ funcSetting }) => {
      if (isWanted() && funcSetting) enableAISearch.value = Boolean(funcSetting.aiSearch)
    }
    untilAnswered<Answer>(askSettings, { success }, { event: 'aiSearch', isWanted })
  }
  void load()
  useBusEvents({ onSpaceChanged: load })

  async function hand(question: string) {
    const agent = await getCachedSearchAgent()
    if (!agent) return
    if (question) handQuestion(question, agent.staffId, router)
    void openAgent(agent.staffId, router)
    close()
  }

  return { staff, enableAISearch, askAI: debounceCall(() => hand(keyword()), 300, true) }
}
