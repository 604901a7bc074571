/*
 * Answers the cache's queries about group requests by asking the service, one lookup for each
 * kind; results go back through the callbacks that the query brings.
 */
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { getGroupApplyStatusBatch } from '#http/callbacks/joinRequests'
import type { TodoHandlers } from '#im/cache/todos/todoCache'

/** How the cache learns what became of requests to join or enlarge groups. */
export const applicationLookups: Partial<TodoHandlers> = {
  async joinGroup({ gidMemberIdDTOList, success }) {
    const qzId = vuexBridge.getLogonUser()?.qz_id
    const result = await serviceApi.pile.getGroupPendingState({ gidMemberIdDTOList, qzId })
    // After an error success is not called: the failure is only logged.
    if (!isError(result)) return success(result)
    logger.error({ message: '查询内部群申请状态失败', extra: { result, params: gidMemberIdDTOList } })
  },
  groupApplyExpand: query => void getGroupApplyStatusBatch(query),
}
