import { type Ref, computed, nextTick, onBeforeUnmount, onMounted, ref, shallowRef, watch } from 'vue'
import { type RouteLocationNormalizedLoaded, useRouter } from 'vue-router'
import { RoutePath } from '#common/constants'
import { CountDown } from '#common/countDown'
import { staffIdOf } from '#common/ids'
import { textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { useBusEvents, useUserStore } from '#web/base'
import type LightApp from '#web/shared/light-app/LightApp.vue'
import type { Agent } from './agents'
import type FsAgent from './FsAgent.vue'

interface Parts {
  list: Ref<InstanceType<typeof FsAgent> | null>
  /** Of the open agent, or of the linked page. */
  app: Ref<InstanceType<typeof LightApp> | null>
}

const isHere = ({ path }: RouteLocationNormalizedLoaded) => path.startsWith(RoutePath.AI_AGENT)

/** The page of the AI agents. It stays as it is while the user is elsewhere, for half an hour. */
export function useAiAgent({ list, app }: Parts) {
  const user = useUserStore()
  const { currentRoute } = useRouter()
  const countDown = new CountDown()
  const appParams = shallowRef<{ scene: 'secretary'; staffId: string; sysid: string }>()
  const agentNum = ref(0)
  const link = ref('')
  const isDirectChat = ref(false)
  const tenantId = computed(() => user.userInfo.tenant_id ?? '')

  /** The agent's app finds its name and settings with the conversation. */
  function show(sysid: string) {
    const digests = KWIMCache.getDigestManager()
    if (!digests.get(sysid)) digests.updateCache({ id: sysid, type: 'pubaccount' })
    list.value?.currentChange({ val: sysid })
    if (appParams.value?.sysid !== sysid) {
      appParams.value = { scene: 'secretary', staffId: staffIdOf(sysid), sysid }
    }
  }

  /** No agent is chosen any more. */
  function close() {
    appParams.value = undefined
    list.value?.currentChange({ val: '' })
  }

  /** The one that is open already starts anew. */
  function open(sysid: string) {
    const isOpen = appParams.value?.sysid === sysid
    show(sysid)
    if (isOpen) app.value?.reload()
  }

  async function updateAgent() {
    const { params, query } = currentRoute.value
    isDirectChat.value = query.directChat === '1'
    link.value = textOf(query.link)
    if (link.value) return
    await nextTick()
    if (!isDirectChat.value) void list.value?.getAgentList()
    const id = textOf(params.id)
    if (id) show(id)
  }

  async function handleRouteUpdate() {
    const id = textOf(currentRoute.value.params.id)
    const isOpen = appParams.value?.sysid === id
    await updateAgent()
    if (link.value) return
    if (isOpen) app.value?.reload()
    else if (!id && !isDirectChat.value) close()
  }

  watch(currentRoute, (to, from) => {
    if (!isHere(to)) return countDown.startCountDown('AiAgent')
    countDown.clearTimerTask()
    void (isHere(from) ? handleRouteUpdate() : updateAgent())
  })
  onMounted(updateAgent)
  onBeforeUnmount(() => countDown.clearTimerTask())
  useBusEvents({ reloadWebContent: () => void (link.value && app.value?.reloadAddress()) })

  return {
    appParams,
    agentNum,
    link,
    isDirectChat,
    tenantId,
    clickHook: ({ id }: { id: string }) => open(id),
    /** An agent that is no longer among the user's own closes; one that he has in another space, too, stays chosen. */
    onAgentNum(agents: Agent[]) {
      agentNum.value = agents.length
      const { sysid } = appParams.value ?? {}
      if (agents.some(({ staffId }) => staffId === sysid)) list.value?.currentChange({ val: sysid! })
      else close()
    },
    viewAllAgent() {
      const page = { tenantId: tenantId.value, qzId: user.userInfo.qz_id, use: 'internalBrowser' } as const
      pageActions.openRobotMarket(page).catch(() => {})
    },
  }
}
