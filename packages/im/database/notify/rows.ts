import { fieldsOf, fromJson } from '#common/json'
import type { CenterCategory, NotifyRecord } from '#http/messageCenterRecords'
import { toCategoryRow } from '../categoryTable'
import { type Pushed, jsonOf, numberOf, textOf } from '../values'

export function toNotifyRow(notification: NotifyRecord) {
  const { srcData } = recordOf(notification.zeqData)
  return {
    id: notification.notifyId || notification.id,
    appId: notification.appId,
    catid: notification.catid || notification.cateid,
    content: notification.content,
    ctime: notification.ctime,
    serviceCode: textOf(recordOf(srcData).service_code || notification.serviceCode),
    i18nData: jsonOf(notification.i18nData),
    room: notification.from?.split('.', 1)[0] || notification.room,
    webUrl: notification.webUrl,
    status: notification.status,
    title: notification.title,
    tenantId: textOf(notification.tenantId),
    templateId: notification.templateId,
    zeqData: jsonOf(notification.zeqData),
    mobileUrl: textOf(notification.mobileUrl),
    httpUrl: textOf(notification.httpUrl || fieldsOf(notification.attributes).httpUrl),
    utime: numberOf(notification.utime),
  }
}

export const toNotifyCategoryRow = (category: Pushed<CenterCategory>, room: string) => ({
  ...toCategoryRow(category),
  room,
  totalCount: numberOf(category.totalCount),
  source: textOf(category.source),
})

const recordOf = (value: unknown) => fieldsOf(typeof value === 'string' ? fromJson(value) : value)
