import type { IMRoster } from '../../rosters/roster'
import type { Space } from '../../types'

export type NoticeUpdate = Record<string, unknown>

/** A notice of an application: what it is about, where its details are, and what can be answered. */
export class IMAppNotice {
  id = ''
  appId?: string
  title = ''
  tab = ''
  /** The kind of notice, like "task_invite". */
  type_detail = ''
  detail_url = ''
  type = ''
  highlight = ''
  authorid = ''
  photo = ''
  content = ''
  created: string | number = ''
  spaceId = ''
  from_id = ''
  noticeId = ''
  srcData?: Record<string, unknown>
  note: unknown = ''
  /** 0 while the notice waits for an answer. */
  pending = 0
  notifyType = ''
  tenant_id?: string
  serviceCode?: string
  businessId = ''
  author?: IMRoster
  url?: string
  acceptUrl?: string
  refuseUrl?: string
  revokeUrl?: string
  pendingStatus = false
  defaultPhoto?: string
  space?: Space
  newIcon?: string
  iconFont?: string

  constructor(update?: NoticeUpdate) {
    if (update) this.build(update)
  }

  build(update: NoticeUpdate): void {
    Object.assign(this, update)
  }

  getIconFont(): void {}

  getPhotoUrl(): string {
    return this.photo || this.defaultPhoto || ''
  }
}
