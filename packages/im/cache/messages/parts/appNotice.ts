import { readFields, textOf } from '#common/json'
import { KWIMCache } from '../../cache'
import type { CachePictures } from '../../config/pictures'
import type { IMRoster } from '../../rosters/roster'
import type { Space } from '../../types'
import { addressesOf } from './noticeAddresses'

export type NoticeUpdate = Record<string, unknown>

/** What fields are called by those who send notices. The first that is given counts. */
const sources = {
  title: ['title'],
  tab: ['tab'],
  type_detail: ['type_detail', 'typeDetail'],
  detail_url: ['web_url', 'webUrl', 'detail_url', 'mobileUrl'],
  highlight: ['highlight'],
  authorid: ['authorid', 'authorId'],
  photo: ['avatar'],
  content: ['content'],
  created: ['created'],
  spaceId: ['qz_id', 'qzid', 'qzId'],
  from_id: ['from_id', 'fromId'],
  noticeId: ['noticeId'],
  notifyType: ['notifyType'],
} as const

/** The picture of a work notice, by what its kind contains. */
const pictures: [string, keyof CachePictures][] = [
  ['announce_', 'announcement'],
  ['task_', 'task'],
  ['apporval_', 'approval'],
  ['schedule_', 'schedule'],
  ['calendar_', 'schedule'],
  ['redpacket_', 'redPacket'],
  ['vmail_', 'mail'],
  ['project_', 'project'],
  ['vote_', 'vote'],
  ['diary_', 'diary'],
  ['toutiao_', 'headlines'],
]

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
  /** There is something to answer. */
  pendingStatus = false
  defaultPhoto?: string
  space?: Space
  newIcon?: string
  iconFont?: string

  constructor(update?: NoticeUpdate) {
    if (update) this.build(update)
  }

  build(update: NoticeUpdate): void {
    const first = (names: readonly string[]) => names.map(name => textOf(update[name])).find(Boolean)
    for (const [field, names] of Object.entries(sources)) {
      const value = first(names)
      if (value) Object.assign(this, { [field]: value })
    }
    this.id ||= textOf(update.id)
    this.appId = first(['appId']) ?? this.appId
    this.type = first(['type']) ?? (this.type || this.appId || '')
    if (update.srcData) this.srcData = readFields(update.srcData)
    this.note = update.note || this.note
    if (update.pending != null && update.pending !== '') this.pending = Number(update.pending) || 0
    this.tenant_id = first(['tenant_id', 'tenantId']) ?? this.tenant_id
    this.serviceCode = first(['serviceCode']) ?? (textOf(this.srcData?.service_code) || this.serviceCode)
    this.syncInfo()
  }

  getPhotoUrl(): string {
    return this.photo || this.defaultPhoto || ''
  }

  /** Looks up the icon of the service that sent the notice. */
  getIconFont(): void {
    const serviceCode = textOf(this.srcData?.service_code) || this.serviceCode
    const icon = KWIMCache.getMsgTplManager().getIcon({ tenantId: this.tenant_id, serviceCode })
    this.newIcon = icon?.icon
    this.iconFont = icon?.iconFont
  }

  private syncInfo(): void {
    const digests = KWIMCache.getDigestManager()
    // members are mentioned as "@1002@@name"
    this.content = this.content.replace(/@[^\s@]+@@/g, '@')
    if (Number(this.authorid)) {
      this.author ??= KWIMCache.getRosterManager().updateCache({ id: this.authorid })
    }
    this.businessId = [this.type_detail, this.from_id, this.answeredMember()].filter(Boolean).join('_')
    this.completePhoto()
    this.readAddresses()
    this.space = this.spaceId
      ? digests.getSpace(this.spaceId)
      : (digests.getSpaceByTenantId(this.tenant_id) as Space | undefined)
    this.getAppAvatar()
  }

  /** Who acted; in one kind of notice, who was invited. */
  private answeredMember(): string {
    return this.type_detail === 'group_new_apply' ? textOf(this.srcData?.invited_member_id) : this.authorid
  }

  private completePhoto(): void {
    if (!this.photo) return
    if (!/^https?:/i.test(this.photo)) this.photo = `${KWIMCache.getStaticAddress() ?? ''}${this.photo}`
    if (this.photo.endsWith('default_avatar')) this.photo += '.jpg'
  }

  private readAddresses(): void {
    const { url, actions } = addressesOf(this)
    this.url = url
    this.pendingStatus = Boolean(actions)
    const isOpen = this.pending === 0
    this.acceptUrl = isOpen ? actions?.accept : undefined
    this.refuseUrl = isOpen ? actions?.refuse : undefined
  }

  private getAppAvatar(): void {
    const { PICTURES } = KWIMCache.getConfig()
    const show = (picture: keyof CachePictures) => (this.photo = this.defaultPhoto = PICTURES[picture])
    if (this.type_detail === 'member_manage') show('feedNotice')
    if (this.notifyType === 'app') {
      show(pictures.find(([marker]) => this.type_detail.includes(marker))?.[1] ?? 'workNotice')
    }
    if (this.notifyType === 'system') show('systemNotice')
    this.photo = (this.tab && KWIMCache.getNotifyTplManager().get(this.tab)?.icon) || this.photo
    this.tenant_id ||= this.space?.tenantId
    this.getIconFont()
  }
}
