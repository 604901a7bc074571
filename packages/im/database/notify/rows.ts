import { fieldsOf, fromJson } from '#common/json'
import type { CenterCategory, NotifyRecord } from '#http/messageCenterRecords'
import { toCategoryRow } from '../categoryTable'
import { type Pushed, jsonOf, numberOf, columnText } from '../values'

export function toNotifyRow(notification: NotifyRecord) {
  const { srcData } = recordOf(notification.zeqData)
  return {
    id: notification.notifyId || notification.id,
    appId: notification.appId,
    catid: notification.catid || notification.cateid,
    content: notification.content,
    ctime: notification.ctime,
    serviceCode: columnText(recordOf(srcData).service_code || notification.serviceCode),
    i18nData: jsonOf(notification.i18nData),
    room: notification.from?.split('.', 1)[0] || notification.room,
    webUrl: notification.webUrl,
    status: notification.status,
    title: notification.title,
    tenantId: columnText(notification.tenantId),
    templateId: notification.templateId,
    zeqData: jsonOf(notification.zeqData),
    mobileUrl: columnText(notification.mobileUrl),
    httpUrl: columnText(notification.httpUrl || fieldsOf(notification.attributes).httpUrl),
    utime: numberOf(notification.utime),
  }
}

export const toNotifyCategoryRow = (category: Pushed<CenterCategory>, room: string) => ({
  ...toCategoryRow(category),
  room,
  totalCount: numberOf(category.totalCount),
  source: columnText(category.source),
})

const recordOf = (value: unknown) => fieldsOf(typeof value === 'string' ? fromJson(value) : value)
