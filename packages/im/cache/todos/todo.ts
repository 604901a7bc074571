import type { IMI18n } from '../messages/parts/i18n'
import type { IMTodoType } from '../templates/todoTypeCache'
import type { Space, TodoUpdate } from '../types'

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
  businessData?: Record<string, unknown>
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
  showInterval = false
  groupId = ''
  tags: unknown[] = []
  warningCount?: unknown
  space?: Space
  i18n?: IMI18n
  /** Kind and status; the list that the to-do belongs to. */
  businessId?: string
  todoType?: IMTodoType

  build(update: TodoUpdate): void {
    Object.assign(this, update)
  }
}
