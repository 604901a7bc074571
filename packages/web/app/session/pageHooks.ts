import { appConfig } from '#common/appConfig'
import { isError, serviceApi } from '#http'
import type { CacheOptions, TemplateUpdate } from '#im/cache'
import { useTenantStore, useUserStore } from '#web/base'
import { hasCommonTenant } from './commonTenant'
import { getFirstQzList } from './spaces'

async function getTemplates(ids: string[], done: (templates: TemplateUpdate[]) => void) {
  if (!ids?.length) return
  const reply = await serviceApi.todoCenter.getTemplates({ ids })
  if (!isError(reply) && reply.flag === 0 && Array.isArray(reply.result)) done(reply.result)
}

/** What the cache asks the page. The store is read at each call, so that the answers follow a change of the space. */
export function pageHooks(): CacheOptions {
  const user = useUserStore()
  return {
    initSDK: appConfig.initSDK,
    getSpaceList: getFirstQzList,
    getZeqSign: () => user.userInfo.sign,
    getZeqToken: () => user.userInfo.token,
    getAccessToken: () => user.userInfo.token,
    getCurSpaceId: () => user.userInfo.qz_id,
    getTenantIdWithQzId: useTenantStore().getTenantId,
    getTemplates,
    checkHasCommonTenant: hasCommonTenant,
  }
}
