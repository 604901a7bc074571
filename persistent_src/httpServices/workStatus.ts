import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { call } from './call'
import { ContentTypes, contentTypeHeader } from './requestBody'
import type { Id } from './requestParts'
import { type ServiceError, isError } from './serviceError'

export interface AutoReply {
  id: Id
  message: string
  /** The one in force. */
  isDefault: boolean
}

/** A status that the member can choose. */
export interface OwnnessInfo {
  id: Id
  /** 0 for one of the member's own. */
  type: number
  /** Which system keeps the status up to date: read together with `associateId`. */
  code?: string
  /** The record in that system. */
  associateId?: Id
  /** The picture's address. */
  icon: string
  description: string
  isCurrent?: boolean
  autoReplies?: AutoReply[]
  ustateInfo?: {
    id?: Id
    /** Epoch milliseconds, or nothing. */
    endTime?: number | '' | null
    /** The member's phone tells only of what is for him alone. */
    immersion?: boolean
  }
}

/** A new status has no ids yet: they are empty texts. */
export type SavedStatus = Required<
  Pick<OwnnessInfo, 'id' | 'icon' | 'description' | 'autoReplies' | 'ustateInfo'>
>

/** Which records of other systems become statuses by themselves. */
export interface WorkStatusSyncSettings {
  scheduleEnable: boolean
  leaveEnable: boolean
  busiTripEnable: boolean
  outOfficeEnable: boolean
}

const address = (action: string) => `/sorrel-ec-base/user/pc/ustate/${action}`
const access = () => ({ accessToken: vuexBridge.getLogonUser()?.token })

const get = <Data>(action: string, query: object = {}) =>
  call.get<Data>(address(action), { ...access(), ...query })
const post = <Data>(action: string, body: object) =>
  call.post<Data>(address(action), body, { params: access() })
const postForm = (action: string, body: object) =>
  call.post(address(action), body, {
    params: access(),
    headers: { [contentTypeHeader]: ContentTypes.FORM },
  })

async function logged<Data>(message: string, request: Promise<Data | ServiceError>, extra = {}) {
  const reply = await request
  if (isError(reply)) {
    logger.error({ message, extra: { res: { code: reply.code, message: reply.message }, ...extra } })
  }
  return reply
}

/** What members say they are doing. */
export const workStatus = {
  /** In the order of showing. */
  getWorkStatusList: () =>
    logged('个人状态查询失败', get<OwnnessInfo[]>('list', { lang: vuexBridge.getLanguage().alias })),
  saveWorkStatus: (status: SavedStatus) => logged('个人状态添加失败', post('save', status)),
  /** 0 stands for no status. */
  switchWorkStatus: (stateId: Id) => logged('个人状态切换失败', postForm('switch', { stateId }), { stateId }),
  deleteWorkStatus: (stateId: Id) => logged('个人状态删除失败', postForm('delete', { stateId }), { stateId }),
  getWorkStatusSync: () => logged('查询个人状态同步设置失败', get<WorkStatusSyncSettings>('sync/get')),
  saveWorkStatusSync: (settings: WorkStatusSyncSettings) =>
    logged('保存个人状态同步设置失败', post('sync/save', settings)),
  /** What these members are doing now. */
  getActualWorkStatus: (memberIds: string[]) =>
    logged('个人状态拉取失败', post<unknown>('actual', memberIds)),
}
