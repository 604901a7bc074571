import { fieldsOf, fromJson } from '#common/json'
import { toCategoryRow } from '../categoryTable'
import { jsonOf, numberOf, textOf } from '../values'
import type { NoticeCategoryRecord, NoticeRecord } from './records'

export function toNotifyRow(notice: NoticeRecord) {
  const { srcData } = recordOf(notice.zeqData)
  return {
    id: notice.notifyId || notice.id,
    appId: notice.appId,
    catid: notice.catid || notice.cateid,
    content: notice.content,
    ctime: notice.ctime,
    serviceCode: textOf(recordOf(srcData).service_code || notice.serviceCode),
    i18nData: jsonOf(notice.i18nData),
    room: notice.from?.split('.', 1)[0] || notice.room,
    webUrl: notice.webUrl,
    status: notice.status,
    title: notice.title,
    tenantId: textOf(notice.tenantId),
    templateId: notice.templateId,
    zeqData: jsonOf(notice.zeqData),
    mobileUrl: textOf(notice.mobileUrl),
    httpUrl: textOf(notice.httpUrl || fieldsOf(notice.attributes).httpUrl),
    utime: numberOf(notice.utime),
  }
}

export const toNotifyCategoryRow = (category: NoticeCategoryRecord, room: string) => ({
  ...toCategoryRow(category),
  room,
  totalCount: numberOf(category.totalCount),
  source: textOf(category.source),
})

const recordOf = (value: unknown) => fieldsOf(typeof value === 'string' ? fromJson(value) : value)
