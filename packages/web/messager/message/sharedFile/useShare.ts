import { shallowRef } from 'vue'
import { textOf } from '#common/json'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { getShareInfo } from '#http/callbacks/cloudFiles'

/** Where a shared file lies, which may be the data centre of another company. Nothing until that is known. */
export function useShare(shareCode: string) {
  const share = shallowRef<{ shareDomainUrl?: string; businessTenantId?: string }>({})
  if (!shareCode) return share
  void getShareInfo({
    accessToken: vuexBridge.getLogonUser()?.token,
    shareCode,
    success(record) {
      share.value = {
        shareDomainUrl: textOf(record?.domainUrl),
        businessTenantId: textOf(record?.ytenantId),
      }
    },
    error: err => logger.error({ message: '获取文件信息失败', extra: { err } }),
  })
  return share
}
