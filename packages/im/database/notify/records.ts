/** Work notifications and alert notifications. */
export type NotificationRoom = 'notify_app' | 'notify_alarm'
export type NotificationStatus = 'UNREAD' | 'READ' | 'EXPIRED' | 'DELETED'

/** A row of `notifyMessage`; `i18nData` and `zeqData` are JSON text. */
export interface StoredNotification {
  id: string
  appId: string | null
  catid: string | null
  content: string | null
  ctime: number | null
  room: string | null
  i18nData: string | null
  webUrl: string | null
  status: string | null
  serviceCode: string
  title: string | null
  tenantId: string
  templateId: string | null
  zeqData: string | null
  mobileUrl: string
  httpUrl: string
  utime: number
}

/** A row of `notifyCategory`. */
export interface StoredNotificationCategory {
  id: string
  cid: string
  pcid: string
  ytenantId: string | null
  /** JSON text. */
  i18n: string | null
  defName: string | null
  visible: number
  /** Higher ones come first. */
  sortNum: number | null
  code: string
  source: string
  deleted: number
  createTs: number
  updateTs: number | null
  room: string
  totalCount: number
}

/** One row for each menu entry: categories may share a code. `num` is how many do. */
export type NotificationCategoryGroup = StoredNotificationCategory & { num: number }
