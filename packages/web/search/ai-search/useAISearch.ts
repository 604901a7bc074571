import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { debounceCall } from '#common/calls'
import { newestRequest } from '#common/newestRequest'
import { isError, serviceApi } from '#http'
import { useBusEvents, useUserStore } from '#web/base'
import { getCachedSearchAgent } from '../engine/searchAgent'
import { handQuestion, openAgent } from './agentQuestion'

/** The tenant's search agent, which takes the keyword as a question. */
export function useAISearch(keyword: () => string, close: () => void) {
  const user = useUserStore()
  const router = useRouter()
  const staff = shallowRef<Awaited<ReturnType<typeof getCachedSearchAgent>>>()
  const enableAISearch = ref(false)
  const request = newestRequest()

  /** Each space has its own; the former one's is gone at once. */
  async function load() {
    const isWanted = request.begin()
    staff.value = undefined
    const agent = await getCachedSearchAgent(true)
    if (!isWanted()) return
    staff.value = agent
    const reply = await serviceApi.todoCenter.getTenantSetting({ tenantId: user.userInfo.tenant_id })
    if (isWanted() && !isError(reply) && reply.funcSetting)
      enableAISearch.value = Boolean(reply.funcSetting.aiSearch)
  }
  void load()
  useBusEvents({ onSpaceChanged: load })

  const askAI = debounceCall(async () => {
    const agent = await getCachedSearchAgent()
    if (!agent) return
    if (keyword()) handQuestion(keyword(), agent.staffId, router)
    void openAgent(agent.staffId, router)
    close()
  }, 300)

  return { staff, enableAISearch, askAI }
}
