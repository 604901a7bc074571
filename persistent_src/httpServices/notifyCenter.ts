import { call } from './call'
import { currentHooks } from './hooks'
import type { CategoryPlace, CenterCategory, CenterReply, NotifyRecord } from './messageCenterRecords'
import { isError } from './serviceError'

const signed = true
const appName = 'pc-client'

/** Work notices, or alerts. */
interface NotifyAccount {
  notifyType?: 'NOTIFY' | 'ALARM'
}

const centre = '/ombra-apcom-messagecenter/client/mobile/notify'

const mark =
  (action: 'readOne' | 'unreadOne') =>
  ({ notifyType = 'NOTIFY', notifyId }: NotifyAccount & { notifyId: string }) =>
    call.get(`${centre}/update/${notifyType}/${action}`, { notifyId })

export const notifyCenter = {
  queryNotifyList: ({
    notifyType = 'NOTIFY',
    userId,
    pageNo = 1,
    readStatus = 'UNREAD',
    sortFiled = 'ctime',
    sortType = 'desc',
    pageSize = 20,
    startTs = '',
    endTs = '',
    cateIds,
    catid2nd,
    keyword,
  }: NotifyAccount & {
    userId?: string
    pageNo?: number
    readStatus?: 'UNREAD' | 'READ'
    sortFiled?: 'ctime' | 'utime'
    sortType?: 'desc' | 'asc'
    pageSize?: number
    /** Epoch milliseconds; empty is open. */
    startTs?: number | ''
    endTs?: number | ''
    cateIds?: string
    catid2nd?: string
    keyword?: string
  }) =>
    call.get<CenterReply<NotifyRecord[]>>(
      `${centre}/${notifyType}/PC/query`,
      {
        userId,
        appName,
        pageNo,
        readStatus,
        pageSize,
        cateIds,
        catid2nd,
        sortFiled,
        sortType,
        startTs,
        endTs,
        keyword: keyword || undefined,
      },
      { signed },
    ),

  /** What changed since `ts`. */
  notifyIncrease: ({
    notifyType = 'NOTIFY',
    userId,
    ts = 0,
    limit = 1000,
    clearTs = 0,
  }: NotifyAccount & { userId?: string; ts?: number; limit?: number; clearTs?: number }) =>
    call.get<CenterReply<{ data?: NotifyRecord[]; nextTs?: number }>>(
      `${centre}/${notifyType}/PC/incremental`,
      { userId, ts, limit, clearTs },
      { signed },
    ),

  categoryQueryAll: ({ notifyType = 'NOTIFY', userId }: NotifyAccount & { userId?: string }) =>
    call.get<CenterReply<CenterCategory[]>>(
      `${centre}/category/${notifyType}/PC/queryAll`,
      { userId, appName, exclude2nd: 0 },
      { signed },
    ),

  categorySort: ({ sortList, notifyType = 'NOTIFY' }: NotifyAccount & { sortList: CategoryPlace[] }) =>
    call.post(`${centre}/category/${notifyType}/update/setting`, sortList),

  settingRead: mark('readOne'),
  settingUNRead: mark('unreadOne'),

  async settingReadAll({ notifyType = 'NOTIFY' }: NotifyAccount = {}) {
    const reply = await call.post(`${centre}/update/${notifyType}/readAll`)
    if (isError(reply)) currentHooks()?.toast(reply.message)
  },

  setReadedByBusinessId: (businessIds: string) =>
    call.get('/sorrel-ec-schedule/api/v2/schedule/status/work/notify/read', { businessIds }),

  getScheduleSetting: () =>
    call.get<{ userSetting?: { popWin?: boolean | number } }>('/sorrel-ec-schedule/api/v2/setting/query'),
}
