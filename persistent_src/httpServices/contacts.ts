import { call, servicePath } from './call'
import type {
  AgentPage,
  ColleaguePage,
  Department,
  DepartmentPage,
  DigitalUser,
  ExecutiveRules,
  GroupBusinessInfo,
  GroupDetails,
  GroupLabel,
  GroupStaff,
  InternalGroup,
  MemberInfo,
  MemberQuery,
  MemberTenant,
  MobilePermission,
  OuterType,
  OwnSpace,
} from './contactRecords'
import { groupFiles } from './groupFiles'
import { http } from './http'
import { type Id, type Paging, type PersonEntry, type TenantScope, filled } from './requestParts'
import { getSealed } from './sealedReply'

/** People are listed with the attributes of this client's own contacts. */
const zeqAttr = 1
const signed = true

const people = {
  hasCommonTenant: (query: { memberId1: string; memberId2: string; tenantId?: string }) =>
    call.get<{ hasSameTenant: boolean }>('/sorrel-ec-base/tenant/pc/qz/info/hasSameTenant', query),

  /** Who may not be written to or befriended by everybody. */
  allConf: () =>
    call.get<ExecutiveRules>(
      '/sorrel-ec-contacts/contacts/contactRule/web/rule/topLeader/allConf',
      {},
      { signed },
    ),

  getTenantList: ({ vltUserId, memberId }: MemberQuery) =>
    call.get<MemberTenant[]>(
      '/sorrel-ec-contacts/contacts/user/pc/getTenantList',
      { zeqAttr, ...filled({ vltUserId, memberId }) },
      { signed },
    ),

  getUserInfo: ({ tenantId, vltUserId, memberId }: MemberQuery) =>
    getSealed<MemberInfo>(
      '/sorrel-ec-contacts/contacts/user/pc/info',
      { tenantId, zeqAttr, ...filled({ vltUserId, memberId }) },
      { signed, tenantId },
    ),

  viewFullMobile: ({ tenantId, vltUserId, memberId }: MemberQuery) =>
    getSealed<{ fullMobile: string }>(
      '/sorrel-ec-contacts/contacts/user/pc/viewFullMobile',
      { vltUserId, memberId },
      { signed, tenantId },
    ),

  viewFullMobilePermission: ({ tenantId, vltUserId, memberId }: MemberQuery) =>
    call.get<MobilePermission>(
      '/sorrel-ec-contacts/contacts/user/pc/viewFullMobilePermission',
      { vltUserId, memberId },
      { signed, tenantId },
    ),

  getUserPower: ({ tenantId }: TenantScope) =>
    call.get<{ editInfo: boolean }>(
      '/sorrel-ec-contacts/contacts/power/pc/details',
      {},
      { signed, tenantId },
    ),

  getScheduleBusyViewUrl: () =>
    call.get<{ pcUrl: string }>('/sorrel-ec-contacts/contacts/user/pc/lowFrequencyInfo', {}, { signed }),

  getRecentUser: () =>
    call.get<PersonEntry[]>('/sorrel-ec-contacts/contacts/user/pc/getRecentUser', { zeqAttr }, { signed }),

  /** Both texts are sent, one of them empty. */
  queryByMobileOrEmail: (body: { mobiles: string; email: string }) =>
    call.post<PersonEntry[]>('/sorrel-ec-contacts/contacts/pc/friend/queryByMobileOrEmail', body, { signed }),

  isInSameSpace: (body: { memberIdList: string[] }) =>
    call.post<{ isInGroup: boolean; qzList: { id: string; name: string; ytenantId: string }[] }>(
      '/sorrel-ec-link/group/pc/isInSameSpace',
      body,
      { signed },
    ),
}

const specialFollows = {
  /** Follows the member, or no longer when that was so. */
  interestOrCancel: ({ memberId }: { memberId: Id }) =>
    call.post(
      '/sorrel-ec-link/especialFollow/pc/interestOrCancel',
      { memberId },
      { signed, params: { memberId } },
    ),

  getSpecialFollowList: ({ pageNum, pageSize }: Paging) =>
    call.get<{ dataList?: PersonEntry[] }>(
      '/sorrel-ec-link/especialFollow/pc/list',
      { hash: '', pageNum, pageSize },
      { signed },
    ),

  /** The ids are joined by commas. */
  batchAddSpecialFocus: ({ memberIds }: { memberIds: string }) =>
    call.post('/sorrel-ec-link/especialFollow/pc/batchAdd', { esMids: memberIds }, { signed }),
}

const organisation = {
  getConfig: () => call.get<OwnSpace[]>('/sorrel-ec-contacts/contacts/pConfig/pc/config', {}, { signed }),

  getGlobalConfig: ({ tenantId }: TenantScope) =>
    call.get<{
      showLongDept?: boolean | number
      showOrgNumber?: boolean | number
      memberFirstInSelectMember?: boolean | number
    }>('/sorrel-ec-contacts/contacts/web/global/config', { v: 1 }, { tenantId }),

  getDeptList: (query: TenantScope & Paging & { parentId: Id; breadcrumbs?: number }) =>
    call.get<DepartmentPage>(
      '/sorrel-ec-contacts/contacts/dept/pc/list',
      { ...query, orgType: 0 },
      { signed, tenantId: query.tenantId },
    ),

  /** Department → number of its members. The ids are joined by commas. */
  countByDeptIds: (query: TenantScope & { deptIds: string }) =>
    call.get<Record<string, number>>('/sorrel-ec-contacts/contacts/user/pc/countByDeptIds', query, {
      signed,
      tenantId: query.tenantId,
    }),

  getUserList: (query: TenantScope & Paging & { deptId: Id }) =>
    call.get<ColleaguePage>(
      '/sorrel-ec-contacts/contacts/user/pc/list',
      { ...query, zeqAttr },
      { signed, tenantId: query.tenantId },
    ),

  getunAllocationDept: (query: TenantScope & Paging) =>
    call.get<ColleaguePage>(
      '/sorrel-ec-contacts/contacts/user/pc/unAllocationDept',
      { ...query, zeqAttr },
      { signed, tenantId: query.tenantId },
    ),

  getListByVltUserId: (query: MemberQuery & Paging) =>
    call.get<ColleaguePage>(
      '/sorrel-ec-contacts/contacts/user/pc/listByVltUserId',
      { ...query, zeqAttr },
      { signed, tenantId: query.tenantId },
    ),

  getMyDept: () =>
    call.get<{ content?: Pick<Department, 'deptId' | 'name' | 'isMain'>[] }>(
      '/sorrel-ec-contacts/contacts/dept/web/getMyDept',
    ),

  searchDeptList: ({ keyword }: { keyword: string }) =>
    call.get<{ contactsDeptInfoList?: Department[] }>('/sorrel-ec-contacts/contacts/dept/pc/search', {
      keywords: keyword,
      pageSize: 100,
      pageNum: 1,
    }),
}

const agents = {
  getAgents: () =>
    call.get<DigitalUser[]>('/sorrel-ec-link/categoryContent/mobile/getDigitalUserList', {}, { signed }),

  getSubIpaStaff: ({
    tenantId,
    keyword,
    ...body
  }: TenantScope & Paging & { digitalCode: string; keyword?: string }) =>
    call.post<AgentPage>(
      '/sorrel-ec-contacts/contacts/pc/ipauser/getSubIpaStaff',
      { ...body, ...filled({ keyWord: keyword }) },
      { signed, tenantId },
    ),

  getDeptAgent: ({ tenantId, ...body }: TenantScope & Paging & { deptId: Id }) =>
    call.post<AgentPage>('/sorrel-ec-contacts/contacts/pc/ipauser/getList', body, { signed, tenantId }),

  getUnAllocationDeptAgent: ({ tenantId, ...paging }: TenantScope & Paging) =>
    call.post<AgentPage>(
      '/sorrel-ec-contacts/contacts/pc/ipauser/unAllocationDept',
      { deptId: 0, ...paging },
      { signed, tenantId },
    ),
}

/** Some of these tell a dead network from a refusal by rejecting: their screens keep what they show then. */
const outerContacts = {
  getOuterUserType: ({ tenantId }: TenantScope) =>
    call.post<{ dataList?: OuterType[] }>(
      '/sorrel-ec-contacts/contacts/candidate/mobile/outer/usertype',
      {},
      { tenantId },
    ),

  getOuterUsers: ({ tenantId, userType }: TenantScope & { userType?: string }) =>
    call.get<PersonEntry[]>(
      '/sorrel-ec-contacts/contacts/candidate/mobile/outer/users',
      filled({ userType }),
      { tenantId },
    ),

  getIsOutManager: () =>
    call.get<{ isManager: string }>('/sorrel-ec-contacts/contacts/outUser/web/isOutManager', { v: 1 }),

  getOutUserTypes: (query: object = {}) =>
    http.get<{ dataList?: OuterType[]; showCount?: boolean | number }>(
      '/sorrel-ec-contacts/contacts/outUser/web/queryUserTypes',
      { params: query },
    ),

  getOutUserByType: (query: { userType: string; [field: string]: unknown }) =>
    http.get<PersonEntry[]>('/sorrel-ec-contacts/contacts/outUser/web/queryUsersByType', {
      params: { catId: query.userType, ...query },
    }),

  getEnterpriseUserList: (body: object) =>
    http.post<{ list?: PersonEntry[]; total?: number }>(
      '/sorrel-ec-contacts/contacts/outuser/pc/rule/outerInner/getStaffList',
      body,
    ),

  searchOutUser: (query: object) =>
    http.get<PersonEntry[]>('/sorrel-ec-contacts/contacts/user/web/searchOuter', { params: query }),
}

const groups = {
  getGroupInfoByImGroupId: (body: { imGroupIdList: string[] }) =>
    call.post<GroupBusinessInfo[]>('/sorrel-ec-link/group/mobile/getGroupInfoByImGroupId', body, { signed }),

  /** What changed since `pubts`; an empty list ends the paging. */
  getInfoList: (query: Paging & { pubts?: number | string }) =>
    call.get<{ groupInfoList?: GroupBusinessInfo[]; version?: number }>(servicePath('groupInfoList'), query, {
      signed,
    }),

  getGroupLabels: () =>
    call.get<{ groupLabelInfoList?: GroupLabel[] }>(servicePath('groupLabels'), {}, { signed }),

  /** `groupType` "1" asks for the groups of the user's spaces. */
  getList: (query: Paging & { keywords?: string; groupType: string }) =>
    call.get<InternalGroup[]>('/sorrel-ec-link/group/pc/getList', query, { signed }),

  getStaffList: (query: Paging & { groupId: string }) =>
    call.get<GroupStaff[]>('/sorrel-ec-contacts/contacts/group/pc/getStaffList', query, { signed }),

  async getGroupInfo({ gid, token }: { gid?: Id; token?: string }) {
    if (!gid) return undefined
    const path = `/sorrel-ec-link/group/pc/getInfo/${encodeURIComponent(gid)}`
    return call.get<GroupDetails>(path, { access_token: token }, { signed })
  },
}

export const contacts = {
  ...people,
  ...specialFollows,
  ...organisation,
  ...agents,
  ...outerContacts,
  ...groups,
  ...groupFiles,
}
