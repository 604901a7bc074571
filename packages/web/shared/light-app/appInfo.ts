import type { Attributes } from '#common/records'
import { fieldsOf, textOf } from '#common/json'
import { takePendingSearchContext } from '#common/pendingSearch'
import type { UserInfo } from '#common/userInfo'
import { tenantSessionCache } from '#http/tenantSession'
import type { LightAppBootInfo } from './resources'

interface Start {
  sourceId: string
  param: Attributes
  bootInfo: LightAppBootInfo
  userInfo: UserInfo
  /** The shell's record, with the user's tokens; nothing for a page that may not have them. */
  context?: object
}

/** What a light app starts with. A search that waits for its agent is handed over once. */
export function appInfoOf({ sourceId, param, bootInfo, userInfo, context }: Start) {
  const AISearchContext = context && takePendingSearchContext(textOf(param.staffId))
  const tenantId = textOf(fieldsOf(fieldsOf(param.extendParams).groupInfo).tenantId)
  return {
    sourceId,
    param: { ...param, AISearchContext, scene: AISearchContext ? 'SEARCH' : param.scene },
    ...(context && { _ctx: { ...context, a01: tenantSessionCache.get(tenantId), userInfo } }),
    _bootInfo: bootInfo,
  }
}

export const startScript = (info: object) =>
  `window.$appInfo = ${JSON.stringify(info)};
document.dispatchEvent(new CustomEvent('apiready', { detail: window.$appInfo }))`
