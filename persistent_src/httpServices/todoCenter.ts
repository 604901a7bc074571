import { call } from './call'
import type {
  CategoryPlace,
  CenterCategory,
  CenterReply,
  InitiatedItem,
  QueryPlan,
  TodoRecord,
} from './messageCenterRecords'
import type { Id, TenantScope } from './requestParts'
import { todoApproval } from './todoApproval'

const signed = true
const appName = 'pc-client'

/** What the tenant's administrators decided; only what the client reads. */
export interface TenantSetting {
  funcSetting?: {
    superGroup?: boolean | number
    aiEnhance?: boolean | number
    aiSearch?: boolean | number
    ocr?: boolean | number
    xtbg?: number
    superEntrance?: boolean | number
    advancedSpeech?: boolean | number
    securityInspection?: boolean | number
  }
  todoSetting?: { todoModule?: number }
  /** For how long a sent message can be taken back, in seconds. */
  msgRecallTime?: number
  contactSetting?: { avatarColorMode?: number }
  /** Tenant → address of its data centre. */
  driftTenantsUrls?: Record<string, string>
  [group: string]: unknown
}

export interface ServiceIcon {
  serviceIcon?: string
  serviceIconFont?: string
}
type IconsByTenant = Record<string, { serviceIcon?: Record<string, ServiceIcon> }>

/** The icons one by one, each with its service. */
export const serviceIconsIn = (icons: IconsByTenant) =>
  Object.entries(icons).flatMap(([tenantId, { serviceIcon = {} }]) =>
    Object.entries(serviceIcon).map(([serviceCode, icon]) => ({ ...icon, tenantId, serviceCode })),
  )

export interface ToDoTag {
  id: Id
  tagName: string
  tagColor?: string
  count?: number
  enable?: boolean | number
}

interface IconRequest extends TenantScope {
  appId?: string
  serviceCode?: string
}

interface InitiateFilter {
  pageNo?: number
  pageSize?: number
  catid1st?: string[]
  catid2nd?: string[]
  userId?: string
  appName?: string
  /** Epoch milliseconds; 0 or an empty text is open. */
  initiateStartTs?: number
  initiateEndTs?: number | string
  keyword?: string
}

/** Tenant → codes of its services; what lacks one of them is left out. */
function codesByTenant(requests: IconRequest[]) {
  const codes: Record<string, string[]> = {}
  for (const { tenantId, serviceCode } of requests) {
    if (tenantId && serviceCode) (codes[tenantId] ??= []).push(serviceCode)
  }
  return codes
}

export const todoCenter = {
  getTenantSetting: ({ tenantId }: TenantScope = {}) =>
    call.get<TenantSetting>('/sorrel-ec-base/config/pc/tenantSetting', {}, { tenantId }),

  getTemplates: (body: { ids: string[] }) =>
    call.post<CenterReply>('/ombra-apcom-messagecenter/client/template/lists', body),

  getTodolistByNet: (body: { appName?: string; userId?: string; [field: string]: unknown }) =>
    call.post<CenterReply<TodoRecord[]>>(
      '/ombra-apcom-messagecenter/client/mobile/todo/items/PC/query',
      body,
      { params: { appName: body.appName ?? appName, userId: body.userId } },
    ),

  /** What changed since `ts`. With `clearAll` every to-do that is kept must go first. */
  getTodoIncrease: (query: { userId?: string; ts: number; clearTs: number; limit?: number }) =>
    call.get<CenterReply<{ clearAll?: boolean; data?: TodoRecord[]; nextTs?: number }>>(
      '/ombra-apcom-messagecenter/client/mobile/todo/items/PC/incremental',
      query,
      { signed },
    ),

  /** `content` is the JSON text of the user's settings. */
  getSettingInfo: () =>
    call.get<CenterReply<{ content?: string }>>(
      '/ombra-apcom-messagecenter/rest/client/setting/user/query/mobile_setting',
    ),

  /** The record replaces the one that is kept. */
  configSettingInfo: (body: object) =>
    call.post<CenterReply>(
      '/ombra-apcom-messagecenter/rest/client/setting/user/save/assign/mobileSetting',
      body,
    ),

  ignoreAllTodos: () =>
    call.post<CenterReply>('/ombra-apcom-messagecenter/client/mobile/todo/items/ignored/all'),

  ignorePartTodos: (body: { primaryIds: string[] }) =>
    call.post<CenterReply>('/ombra-apcom-messagecenter/client/mobile/todo/items/ignored', body),

  cancelIgnore: ({ ids }: { ids: string | string[] }) =>
    call.post<CenterReply>('/ombra-apcom-messagecenter/client/mobile/todo/items/ignored/cancel', {
      primaryId: ids,
    }),

  /** Nobody hears whether it worked. */
  async sendTodoRead({ primaryId }: { primaryId: string }) {
    await call.get('/ombra-apcom-messagecenter/client/mobile/todo/items/read', { primaryId })
  },

  categoryTodoCount: ({ userId }: { userId?: string }) =>
    call.get<CenterReply<CenterCategory[]>>(
      '/ombra-apcom-messagecenter/client/mobile/todo/category/PC/queryAll',
      { userId, appName },
      { signed },
    ),

  categorySort: ({ sortList }: { sortList: CategoryPlace[] }) =>
    call.post('/ombra-apcom-messagecenter/client/mobile/todo/category/update/setting', sortList),

  categoryInitiate: ({ userId = '' }: { userId?: string }) =>
    call.get<CenterReply<CenterCategory[]>>(
      '/ombra-apcom-messagecenter/client/mobile/initiate/category/PC/queryAll',
      { appName, userId },
    ),

  getInitiateList: ({
    pageNo = 1,
    pageSize = 20,
    catid1st = [],
    catid2nd = [],
    userId,
    appName: name = appName,
    initiateStartTs = 0,
    initiateEndTs = 0,
    keyword = '',
  }: InitiateFilter) =>
    call.post<CenterReply<InitiatedItem[]>>(
      '/ombra-apcom-messagecenter/client/mobile/initiate/PC/list',
      {
        pageNo,
        pageSize,
        userId,
        catid1st,
        catid2nd,
        sortType: 'asc',
        keyword,
        initiateStartTs,
        initiateEndTs,
      },
      { params: { appName: name, userId } },
    ),

  urgeInitiate: (body: { id: string; content: string }) =>
    call.post<CenterReply & { success?: boolean; message?: string }>(
      '/ombra-apcom-messagecenter/v5/initiate/push/urgeByBusiness',
      body,
    ),

  /** Tenant → service → icon. */
  getAppIcons: (requests: IconRequest[]) =>
    call.post<CenterReply<IconsByTenant>>(
      '/ombra-apcom-messagecenter/client/mobile/todo/items/service/icon',
      codesByTenant(requests),
    ),

  getTagInfoList: (query: { withNumber?: 1 } = {}) =>
    call.get<CenterReply<ToDoTag[]>>('/ombra-apcom-messagecenter/rest/tagInfo/list', query, { signed }),

  /** The to-dos that the page of one to-do goes on to after an approval. */
  uploadTodoAutoNextList: (body: { uuid: string; todoIds: string[] }) =>
    call.post('/ombra-apcom-messagecenter/client/todo/items/PC/approval/autoNext/cache', body),

  /** The to-dos that lie folded under one. */
  getCollapseList: ({ groupId }: { groupId: string }) =>
    call.get<CenterReply<TodoRecord[]>>('/ombra-apcom-messagecenter/rest/client/web/query/items/folded', {
      groupId,
    }),

  getQuerySolution: ({ doneType = 'todo_all_undone' }: { doneType?: string } = {}) =>
    call.get<CenterReply<{ tenantList?: QueryPlan[]; personList?: QueryPlan[] }>>(
      `/ombra-apcom-messagecenter/rest/client/web/tenant/plan/list/${doneType}`,
      { validate: 1 },
    ),

  ...todoApproval,
}
