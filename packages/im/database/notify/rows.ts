import { fieldsOf, fromJson } from '#common/json'
import { numberOf, textOf } from '../values'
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

export function toNotifyCategoryRow(category: NoticeCategoryRecord, room: string) {
  if (category.cid == null) throw new Error('a notice category has no cid')
  return {
    id: category.id,
    cid: String(category.cid),
    pcid: category.pcid || 0,
    ytenantId: category.ytenantId,
    i18n: jsonOf(category.i18n),
    visible: numberOf(category.visible),
    updateTs: category.updateTs,
    sortNum: category.sortNum,
    defName: category.defName,
    code: textOf(category.code),
    createTs: numberOf(category.createTs),
    deleted: numberOf(category.deleted),
    room,
    totalCount: numberOf(category.totalCount),
    source: textOf(category.source),
  }
}

/** Some senders give the record, some its JSON text. */
const recordOf = (value: unknown) => fieldsOf(typeof value === 'string' ? fromJson(value) : value)
const jsonOf = (value: unknown) => (typeof value === 'string' || !value ? value : JSON.stringify(value))
