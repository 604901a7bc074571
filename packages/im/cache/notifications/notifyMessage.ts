import { numberIn, readFields, textOf } from '#common/json'
import { KWIMCache } from '../cache'
import { IMMessage } from '../messages/message'
import type { MessageUpdate, NotifyStatus } from '../types'

const extendOf = ({ data }: MessageUpdate) => readFields(readFields(data).extend)

/** A message of one of the two notification accounts. */
export class IMNotifyMessage extends IMMessage {
  tenant_id = ''
  service_code?: string
  pending = 0
  /** Set: the conversation list takes no notice of this one. */
  updateFlag?: number
  appId?: string
  title?: string
  content?: string
  mobileUrl?: string
  /** 2 once the state of an invitation is known. */
  handlePending = 1
  /** When it was last marked read or unread. */
  utime = 0
  catid?: string
  status: NotifyStatus = 'unread'
  httpUrl?: string
  notifyId?: string

  constructor(update?: MessageUpdate) {
    // the fields above are set only once the message stands
    super()
    if (update) this.build(update)
  }

  override build(update: MessageUpdate = {}): void {
    const extend = extendOf(update)
    // other managers already know the notification by this while the message is built
    this.notifyId = textOf(extend.notifyId) || update.notifyId || this.notifyId
    this.tenant_id = textOf(update.tenant_id || update.tenantId) || this.tenant_id
    this.service_code = update.service_code || update.serviceCode || this.service_code
    this.pending = numberIn(update.pending) || this.pending
    this.updateFlag = update.updateFlag || this.updateFlag
    this.appId = update.appId || this.appId
    this.title = update.title || this.title
    this.content = textOf(update.content) || this.content
    this.mobileUrl = update.mobileUrl || this.mobileUrl
    this.handlePending = numberIn(update.handlePending) || this.handlePending
    this.utime = numberIn(update.utime) || this.utime
    super.build(update)
    this.catid = update.catid || textOf(extend.cateid) || this.catid
    this.status = (textOf(update.status).toLowerCase() as NotifyStatus) || this.status
    this.httpUrl = update.httpUrl || textOf(extend.httpUrl) || this.httpUrl
    if (extend.notifyId) {
      this.service_code = textOf(extend.serviceCode) || this.service_code
      this.tenant_id = textOf(extend.tenantId) || this.tenant_id
    }
    this.completeIcon()
  }

  /** The notification itself does not always say which service sent it. */
  private completeIcon(): void {
    if (!this.notify || this.notify.serviceCode || !this.service_code) return
    this.notify.serviceCode = this.service_code
    this.notify.getIconFont()
    KWIMCache.changed(this)
  }
}
