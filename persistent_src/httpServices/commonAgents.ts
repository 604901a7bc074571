import { staffIdOf } from '#common/ids'
import { call } from './call'
import type { TenantScope } from './requestParts'

/** An agent that the user keeps at hand; `staffId` without "ipa_". */
export interface CommonAgent {
  digitalCode: string
  staffId: string
  name?: string
  avatar?: string
  /** The service puts it into the first group. */
  isFirst?: boolean | number
}

type AgentChange = TenantScope & Pick<CommonAgent, 'digitalCode' | 'staffId'>

const change =
  (path: string) =>
  ({ tenantId, digitalCode, staffId }: AgentChange) =>
    call.post(path, { digitalCode, staffId: staffIdOf(staffId) }, { tenantId })

export const commonAgents = {
  getCommonDigital: ({ tenantId }: TenantScope) =>
    call.get<{ digitalList?: CommonAgent[] }>('/sorrel-ec-link/commonDigital/pc/getList', {}, { tenantId }),
  addCommonDigital: change('/sorrel-ec-link/commonDigital/pc/add'),
  deleteCommonDigital: change('/sorrel-ec-link/commonDigital/pc/delete'),
  /** The whole list in its new order. */
  sortCommonDigital: ({
    digitalCodeList,
    tenantId,
  }: TenantScope & { digitalCodeList: Pick<CommonAgent, 'digitalCode' | 'staffId'>[] }) =>
    call.post('/sorrel-ec-link/commonDigital/pc/sort', digitalCodeList, { tenantId }),
}
