import { IMMessage } from '../messages/message'
import type { NotifyStatus } from '../types'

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
  utime = 0
  catid?: string
  status: NotifyStatus = 'unread'
  httpUrl?: string
  notifyId?: string
}
