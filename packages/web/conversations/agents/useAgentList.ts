import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { systemClock } from '#common/clock'
import { growingPause } from '#common/growingPause'
import { staffIdOf } from '#common/ids'
import { recordsOf } from '#common/json'
import { lang } from '#common/language'
import { newestRequest } from '#common/newestRequest'
import { pageActions } from '#common/pageActions'
import { type ServiceError, isError, serviceApi } from '#http'
import type { CommonAgent } from '#http/commonAgents'
import { lastingRefusal } from '#http/serviceError'
import { KWIMCache } from '#im/cache'
import { Toast, useBusEvents, useUserStore } from '#web/base'
import { tellReason } from '#web/shared/reasonOf'
import { type Agent, agentOf, byConversation, filterAgents, idsOf, isOtherList, reorder } from './agents'

interface Options {
  /** The user's own list, which he puts in order; else all that he may use. */
  isCommon: boolean
  keyword: () => string
  isOnScreen: () => boolean
  /** After each load, and when the user has taken one out. */
  report: (agents: Agent[], removed?: string) => void
}

/** Several parts of the page ask for the list at the same moment. */
const pause = 1000

/** The user's AI agents in the current tenant. */
export function useAgentList({ isCommon, keyword, isOnScreen, report }: Options) {
  const user = useUserStore()
  const tenantId = () => user.userInfo.tenant_id ?? ''
  const digests = KWIMCache.getDigestManager()
  const ordinary = shallowRef<readonly Agent[]>([])
  const fixed = shallowRef<readonly Agent[]>([])
  const current = ref('')
  const loading = ref(false)
  const isFailed = ref(false)
  const loads = newestRequest(tenantId)
  let last = { at: -Infinity, tenantId: '' }
  /** Whose agents are shown; nothing as long as none have come. */
  let shownFor: string | undefined

  const retries = growingPause(2000, 60_000)
  const isOver = lastingRefusal()
  let cancelRetry = () => {}
  onScopeDispose(() => {
    loads.drop()
    cancelRetry()
  })

  const tell = (removed?: string) => report([...fixed.value, ...ordinary.value], removed)

  async function readCommon(): Promise<CommonAgent[] | ServiceError> {
    const reply = await serviceApi.pile.getCommonDigital({ tenantId: tenantId() })
    return isError(reply) ? reply : (reply?.digitalList ?? [])
  }

  async function readAllowed(): Promise<CommonAgent[] | ServiceError | undefined> {
    const agents = await pageActions.refreshSecretaryList({ force: true }).catch(() => undefined)
    if (!agents || isError(agents)) return agents
    return recordsOf(agents).filter(({ isPermission }) => isPermission) as unknown as CommonAgent[]
  }

  async function getAgentList() {
    const now = Date.now()
    if (last.tenantId === tenantId() && Math.abs(now - last.at) <= pause) return
    last = { at: now, tenantId: tenantId() }
    cancelRetry()
    loading.value = true
    const isWanted = loads.begin()
    const answer = await (isCommon ? readCommon() : readAllowed())
    if (!isWanted()) return
    const found = isError(answer) ? undefined : answer
    loading.value = false
    isFailed.value = !found
    if (found) retries.reset()
    else if (!isOver(answer)) cancelRetry = systemClock.after(retries.next(), () => void getAgentList())
    // The open agent would close with what is being written to it.
    if (!found && (shownFor ?? tenantId()) === tenantId()) return
    shownFor = found && tenantId()
    if (isCommon) digests.updateCommonSecretaryList(found ?? [])
    const agents = (found ?? []).map(agentOf)
    fixed.value = agents.filter(({ isFirst }) => isCommon && isFirst)
    ordinary.value = agents.filter(({ isFirst }) => !isCommon || !isFirst)
    tell()
  }

  const changes = newestRequest()

  /**
   * The user changes the list. An answer on its way does not know of that and is dropped. What it returns asks anew, once
   * the service has made the last change.
   */
  function beginChange() {
    const isLast = changes.begin()
    if (loading.value) {
      loads.drop()
      last.at = -Infinity
    }
    return async (isOther = false) => {
      if (!isLast() || !(isOther || loading.value)) return
      last.at = -Infinity
      await getAgentList()
    }
  }

  /** The answer alone may have been lost. */
  async function tellFailure(failure: ServiceError, isDone: () => boolean) {
    await getAgentList()
    if (!isDone()) tellReason(failure)
  }

  /** `ids`: the shown ones of the ordinary agents, in their new order. */
  async function sort(ids: string[]) {
    const before = ordinary.value
    const after = reorder(before, ids)
    if (after.every((agent, index) => agent === before[index])) return
    ordinary.value = after
    const settle = beginChange()
    const digitalCodeList = [...fixed.value, ...after].map(({ digitalCode, staffId }) => ({
      digitalCode,
      staffId: staffIdOf(staffId),
    }))
    const reply = await serviceApi.pile.sortCommonDigital({ tenantId: tenantId(), digitalCodeList })
    if (!isError(reply)) return settle(ordinary.value !== after)
    if (ordinary.value === after) ordinary.value = before
    await tellFailure(reply, () => idsOf(ordinary.value) === idsOf(after))
  }

  async function remove({ digitalCode, staffId }: Agent) {
    const settle = beginChange()
    const reply = await serviceApi.pile.deleteCommonDigital({ digitalCode, staffId, tenantId: tenantId() })
    if (isError(reply)) {
      return tellFailure(reply, () => !ordinary.value.some(agent => agent.staffId === staffId))
    }
    ordinary.value = ordinary.value.filter(agent => agent.staffId !== staffId)
    digests.updateCommonSecretaryList(
      digests.commonSecretaryList.filter(known => known.staffId !== staffIdOf(staffId)),
    )
    Toast({ message: lang('删除成功'), type: 'success' })
    tell(staffId)
    await settle()
  }

  useBusEvents({
    onSpaceChanged() {
      current.value = ''
      if (isCommon || isOnScreen()) void getAgentList()
    },
    onCommandDigitalListChange({ tenantId: changed, data }) {
      if (!isCommon || changed !== tenantId()) return
      const given = recordsOf(data) as unknown as CommonAgent[]
      if (isOtherList(ordinary.value, fixed.value, given)) void getAgentList()
    },
    toggleBreakLine: isBroken => void (isCommon && !isBroken && getAgentList()),
  })

  return {
    current,
    loading,
    isFailed,
    shownFixed: computed(() => filterAgents(fixed.value, keyword())),
    shown: computed(() =>
      filterAgents(isCommon ? ordinary.value : byConversation(ordinary.value), keyword()),
    ),
    getAgentList,
    sort,
    remove,
  }
}
