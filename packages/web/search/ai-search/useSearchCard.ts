import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useRouter } from 'vue-router'
import { debounceCall } from '#common/calls'
import { $eventbus } from '#common/eventbus'
import { fieldsOf, fromJson, isRecord, textIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { serviceApi, tenantDataCenterUrl } from '#http'
import { useUserStore } from '#web/base'
import { getCachedSearchAgent } from '../engine/searchAgent'
import { handQuestion, openAgent } from './agentQuestion'

const answerPath = '/ombra-apcom-search/zul-wh/clientAISearch/index.html#/?'
const patience = 500

/** What the service says to a keyword: an answer on a page of its own, or that its agent may know more. */
export function useSearchCard(keyword: () => string, resultStateChange: (hasResult: boolean) => void) {
  const user = useUserStore()
  const router = useRouter()
  const staff = shallowRef<Awaited<ReturnType<typeof getCachedSearchAgent>>>()
  void getCachedSearchAgent().then(agent => (staff.value = agent))

  /** "waiting" keeps the room of a suggestion: what stands below must not move when it comes. */
  const display = ref<'none' | 'waiting' | 'suggestion' | 'ai-search'>('none')
  /** The question that the page answers, with the service's leave to do so. */
  const answered = shallowRef<{ token: string; keyword: string }>()
  const height = ref<number>()
  const url = computed(() => {
    if (!answered.value) return ''
    const query = new URLSearchParams({ ...answered.value, tenantName: user.userInfo.qz_name ?? '' })
    return tenantDataCenterUrl(answerPath + query.toString())
  })

  const request = newestRequest(keyword)
  onScopeDispose(request.drop)

  const locate = debounceCall(async () => {
    const asked = keyword()
    if (!asked) return
    const isWanted = request.begin()
    try {
      const { queryAISearch, token } = await serviceApi.globalsearch.getAISearchToken(asked)
      if (!isWanted()) return
      if (queryAISearch) answered.value = { token, keyword: asked }
      else display.value = 'suggestion'
      resultStateChange(Boolean(queryAISearch))
    } catch (error) {
      logger.warn({ message: 'AI搜索定位失败', extra: { error } })
      if (isWanted()) display.value = 'none'
    }
    if (isWanted()) height.value = undefined
  }, patience)

  watch(keyword, () => {
    request.drop()
    display.value = keyword() ? 'waiting' : 'none'
    answered.value = undefined
    locate()
  })

  /** What the page has for the agent. */
  let searchMessage: string | undefined

  function onCommand(data: unknown) {
    const { eventType, message } = fieldsOf(data)
    if (eventType !== 'sendSecretaryMessage' || !message) return
    const record = fromJson(textOf(message))
    if (isRecord(record)) searchMessage = textIn(record.content)
    else logger.info({ message: 'parse message error', extra: message })
  }

  async function enterAgent(question?: string) {
    const agent = await getCachedSearchAgent()
    if (!agent) return
    if (question !== undefined) handQuestion(question, agent.staffId, router)
    // not after the way there: the user may have opened the search again by then
    $eventbus.$emit('closeSearchList')
    await openAgent(agent.staffId, router, { question: searchMessage })
    if (question === undefined) $eventbus.$emit('onRefreshAgentMessage')
  }

  /** One question for a double click, and at once: who then searches on must not lose what he types. */
  const ask = debounceCall(enterAgent, patience, true)
  /** The page may say a moment later what it has for the agent. */
  const enterLater = debounceCall(enterAgent, patience)
  const openSearchAgent = ({ withContext }: { withContext?: unknown } = {}) =>
    withContext ? ask(keyword()) : enterLater()

  return { staff, display, answered, url, height, onCommand, openSearchAgent }
}
