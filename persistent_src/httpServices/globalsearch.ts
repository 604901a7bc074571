import { call } from './call'
import type { Department } from './contactRecords'
import { http } from './http'
import type { Id, Paging } from './requestParts'
import { isError } from './serviceError'
import { signServiceUrl } from './signing'

const signed = true

export interface FoundMember {
  memberId: Id
  name?: string
  avatar?: string
  extendName?: string
  orgName?: string
  qzName?: string
  deptName?: string
  deptId?: Department['deptId']
  type?: string
  labelName?: string
  isFriend?: boolean | number
  ytenantId?: string
}

export interface FoundDocument {
  fid: string
  title?: string
  fileExt?: string
  /** 2 is a folder. */
  dataType?: number
  fewContent?: string
  deleteFlag?: boolean | number
  /** The folders above it, the topmost first. */
  navigationList?: { title: string }[]
  dataFrom?: number | string
  userName?: string
  /** Epoch seconds. */
  updateTime?: number
  [field: string]: unknown
}

export interface FoundAccount {
  pubAccId: string
  pubAccName: string
  desc?: string
  icon?: string
  szId?: string
  szName?: string
}

export interface FoundSchedule {
  sid: string
  title: string
  /** Epoch seconds. */
  startTime: number
  endTime: number
  allDay?: boolean | number
  isTop?: boolean | number
  createUserName?: string
  viewTitle?: string
  [field: string]: unknown
}

export interface DocumentDomain {
  menuName: string
  menuNameUS?: string
  menuNameTW?: string
  fileFrom: number | string
}

export const globalsearch = {
  /** An empty `tenantId` looks among all tenants. */
  searchMember: ({
    keywords,
    pageNum,
    pageSize,
    crossTenant = 1,
    tenantId,
  }: Paging & { keywords: string; crossTenant?: number; tenantId?: string }) =>
    call.get<FoundMember[]>(
      '/sorrel-ec-contacts/contacts/pcUser/pc/search',
      { keywords, pageNum, pageSize, crossTenant, zeqAttr: 1 },
      { signed, headers: { tenantId } },
    ),

  /** Pages count from 0. Some records come as JSON texts. */
  searchAppList: ({
    keywords,
    type,
    page,
    size,
  }: {
    keywords: string
    type: string
    page: number
    size: number
  }) =>
    call.get<{ data?: { content?: (string | Record<string, unknown>)[] } }>(
      '/ombra-apcom-workbench/fullText/search',
      { keywords, type, page, size },
      { signed },
    ),

  /** Times in epoch seconds; kinds of files joined by commas. */
  searchFile: (query: {
    keyword: string
    fileExtTypeList: string
    startTime: number | string
    endTime: number | string
    fileFrom: number | string
    highlightLength: number
  }) => call.get<{ list?: FoundDocument[] }>('/sorrel-ec-file/rest/v3/pc/search/whole', query, { signed }),

  /** The records that a search left short, in the order asked. */
  searchFileDetails: (body: { fidList: string[] }) =>
    call.post<{ list?: FoundDocument[] }>('/sorrel-ec-file/rest/v3/pc/search/whole/next', body, { signed }),

  searchPubaccounts: (query: { keyword: string; pageNo: number; pageSize: number }) =>
    call.get<{ pubAcctDisplayVos?: FoundAccount[] }>('/sorrel-ec-link/subscrib/pc/subscribList', query, {
      signed,
    }),

  searchSchedule: ({ keyword, type }: { keyword: string; type: string }) =>
    call.post<{ data?: FoundSchedule[]; color?: string; total?: number }>(
      '/sorrel-ec-schedule/api/v2/search/list',
      { title: keyword, type },
      { signed },
    ),

  /** Rejects when the service does not answer. */
  getSearchAgentStaff: async () =>
    http.get<{ staffId: string; figureUrl?: string }>(
      signServiceUrl('/ombra-apcom-search/search/unified/api/getStaffId'),
    ),

  /** Rejects on every failure, a refusal included. */
  async getAISearchToken(keyword: string) {
    const reply = await call.post<{ queryAISearch: string; token: string }>(
      '/ombra-apcom-search/search/unified/api/locate',
      { query: keyword },
      { signed },
    )
    if (isError(reply)) throw reply
    return reply
  },

  getGlobalSearchDomainMenu: () =>
    call.get<{ domainMenuInfo?: DocumentDomain[] }>(
      '/sorrel-ec-file/rest/v3/pc/menu/getGlobalSearchDomainMenu',
      {},
      { signed },
    ),
}
