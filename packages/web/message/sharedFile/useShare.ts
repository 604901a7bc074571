import { onScopeDispose, shallowRef } from 'vue'
import { textOf } from '#common/json'
import { logger } from '#common/logger'
import { untilAnswered } from '#http/untilAnswered'
import { vuexBridge } from '#common/vuexBridge'
import { getShareInfo } from '#http/callbacks/cloudFiles'
import { type ServiceError, isRefused } from '#http/serviceError'

/** Where a shared file lies, which may be the data centre of another company. Nothing until that is known. */
export function useShare(shareCode: string) {
  const share = shallowRef<{ shareDomainUrl?: string; businessTenantId?: string }>({})
  let isWanted = Boolean(shareCode)
  onScopeDispose(() => (isWanted = false))
  const request = {
    accessToken: vuexBridge.getLogonUser()?.token,
    shareCode,
    success(record: Record<string, unknown>) {
      share.value = {
        shareDomainUrl: textOf(record?.domainUrl),
        businessTenantId: textOf(record?.ytenantId),
      }
    },
    error(err?: ServiceError) {
      logger.error({ message: '获取文件信息失败', extra: { err } })
      // a share that was ended is refused with an answer that went well
      if (isRefused(err) || err?.response.status === 200) isWanted = false
    },
  }
  untilAnswered(options => void getShareInfo(options), request, {
    event: `share${shareCode}`,
    isWanted: () => isWanted,
  })
  return share
}
