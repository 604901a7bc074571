import { type Fields, flagIn, numberIn, readFields, textOf } from '#common/json'
import { KWIMCache } from '../cache'
import { changeRecord } from '../changes'
import { IMI18n } from '../messages/parts/i18n'
import { type IMTodoType, todoTypeId } from '../templates/todoTypeCache'
import type { Space, TodoUpdate } from '../types'

/** Taken over whenever the update says something. */
const given = [
  'title',
  'typeName',
  'appName',
  'appId',
  'serviceCode',
  'content',
  'catid1st',
  'catid2nd',
  'catid',
  'businessKey',
  'buttons',
  'buttonConfig',
  'mUrl',
  'memId',
  'originMemId',
  'webUrl',
  'innerType',
  'i18nData',
  'finishTsLong',
  'msgTsLong',
  'groupId',
] as const

/** An item that an application put into the user's to-do centre. */
export class IMTodo {
  readonly type = 'todo'
  id = ''
  primaryId = ''
  /** 0 open, 1 done. */
  status: 0 | 1 = 1
  /** What became of an application; nothing until the service has said it. */
  pending?: number
  spaceId?: string
  title?: string
  typeName?: string
  appName?: string
  appId?: string
  serviceCode?: string
  content?: string
  catid1st?: string
  catid2nd?: string
  catid?: string
  businessKey?: string
  businessData?: Fields
  buttons?: unknown
  buttonConfig?: unknown
  mUrl?: string
  memId?: string
  originMemId?: string
  webUrl?: string
  innerType?: unknown
  i18nData?: unknown
  appIconUrl?: string
  iconFont?: string
  /** Chosen by the user, together with others. */
  select = false
  tenant_id?: string
  tenantName = ''
  templateId = ''
  /** -1: not yet read. */
  readTs = -1
  /** 0 open, 11 ignored, any other done. */
  doneStatus = 0
  createTsLong = 0
  createTime = 0
  finishTsLong = 0
  msgTsLong = 0
  deadline = 0
  groupCount = 0
  /** The time stands above the to-do. */
  showInterval = false
  groupId = ''
  tags: unknown[] = []
  /** Marks without their names. */
  tagIds?: unknown
  /** There, if only 0, when the risk check has looked at it. */
  warningCount?: unknown
  space?: Space
  i18n?: IMI18n
  /** Kind and status: the list that the to-do belongs to. */
  businessId?: string
  todoType?: IMTodoType

  /** Takes over what the update knows. */
  build(update: TodoUpdate): void {
    changeRecord(this, () => {
      this.primaryId ||= textOf(update.primaryId)
      this.id ||= this.primaryId || textOf(update.id)
      for (const field of given) if (update[field]) Object.assign(this, { [field]: update[field] })
      if (update.businessData) this.businessData = readFields(update.businessData)
      this.spaceId = update.spaceId || update.qzId || this.spaceId
      this.tenant_id = textOf(update.tenantId) || this.tenant_id
      this.tenantName = update.tenantName || update.tenantInfo?.tenantName || this.tenantName
      this.templateId = textOf(update.templateId) || this.templateId
      this.select ||= Boolean(update.select)
      this.showInterval = flagIn(update.showInterval) ?? this.showInterval
      this.tags = update.tags ?? this.tags
      this.tagIds = update.tagIds ?? this.tagIds
      if ('warningCount' in update) this.warningCount = update.warningCount
      this.readNumbers(update)
      this.syncInfo()
    })
  }

  private readNumbers(update: TodoUpdate): void {
    this.readTs = numberIn(update.readTs) ?? (this.readTs || -1)
    this.doneStatus = numberIn(update.doneStatus) ?? this.doneStatus
    this.deadline = numberIn(update.deadline) ?? this.deadline
    this.groupCount = numberIn(update.groupCount) ?? this.groupCount
    this.createTsLong = timeOf(update.createTsLong || update.createTime) || this.createTsLong
    this.createTime = this.createTsLong
  }

  /** What follows from the rest. */
  private syncInfo(): void {
    const digests = KWIMCache.getDigestManager()
    if (this.tenant_id) this.space = digests.getSpaceByTenantId(this.tenant_id) as Space | undefined
    this.fillAddress()
    const icon = KWIMCache.getMsgTplManager().getIcon({
      tenantId: this.tenant_id,
      serviceCode: this.serviceCode,
    })
    this.appIconUrl = icon?.icon
    this.iconFont = icon?.iconFont
    this.translate()
    this.status = this.doneStatus === 0 ? 0 : 1
    if (!this.typeName) return
    this.businessId = `${todoTypeId(this.typeName)}_${this.status}`
    this.todoType ??= KWIMCache.getTodoTypeManager().updateCache({ typeName: this.typeName })
  }

  private fillAddress(): void {
    if (!this.webUrl) return
    const currentSpace = KWIMCache.getCurSpaceId()
    this.webUrl = KWIMCache.getConfig().replaceUrl(this.webUrl, {
      '${memberid}': KWIMCache.chat.getUserID(),
      '${donestatus}': this.doneStatus,
      '${qzid}': this.spaceId || currentSpace,
      '${tenantId}': KWIMCache.getTenantIdWithQzId(this.space?.id || currentSpace),
    })
  }

  private translate(): void {
    const { id, i18nData, templateId } = this
    if (this.i18n || !i18nData || !KWIMCache.getMsgTplManager().get(templateId)) return
    this.i18n = new IMI18n({ id, templateId, data: { ...readFields(i18nData) } })
  }
}

/** Some senders write times as dates. */
const timeOf = (time: unknown) => numberIn(time) ?? Date.parse(textOf(time))
