/** The message centre's replies have no envelope: callers get them whole. */
export interface CenterReply<Result = unknown> {
  /** 0 is success. */
  flag: number
  result?: Result
}

export interface ToDoButton {
  /** "agree", "reject" and others. */
  callBackExecType: string
  /** Texts by language. */
  name: Record<string, string>
}

/** A to-do as the message centre gives it. Times in epoch milliseconds, 0 while unset. */
export interface TodoRecord {
  primaryId: string
  title?: string
  content?: string
  appId?: string
  serviceCode?: string
  tenantId?: string
  templateId?: string
  userId?: string
  businessKey?: string
  businessData?: Record<string, unknown>
  i18nData?: unknown
  buttons?: ToDoButton[]
  buttonConfig?: Record<string, unknown>
  catid?: string
  catid1st?: string
  catid2nd?: string
  commitTsLong?: number
  commitUser?: string
  commitUserId?: string
  createTsLong?: number
  finishTsLong?: number
  updateTsLong?: number
  /** -1 while unread. */
  readTs?: number
  /** 0 pending, 1 done, 11 ignored. */
  doneStatus?: number
  innerType?: number | string
  richText?: unknown
  webUrl?: string
  mUrl?: string
  tags?: unknown[]
  tagIds?: unknown
  /** There when the to-do went through the risk check. */
  warningCount?: number
}

/** A kind of to-do or notice; those of the first level have no parent. */
export interface CenterCategory {
  id: string
  cid: string
  pcid?: string | number
  ytenantId?: string
  i18n?: unknown
  defName?: string
  visible?: number | boolean
  sortNum?: number
  code?: string
  source?: string
  deleted?: number | boolean
  createTs?: number
  updateTs?: number
  totalCount?: number
}

/** The new place of a category in its list. */
export interface CategoryPlace {
  id: string
  sortNum: number
  visible: boolean
}

/** What the user started and others have to finish. */
export interface InitiatedItem {
  id: string
  title: string
  status: string
  /** 1: the user may urge those who have it. */
  urge?: number
  handlerUserName?: string[]
  initiateTs?: number
  endTs?: number
  businessCode?: string
  tenantName?: string
  serviceIconFont?: string
  serviceIcon?: string
  webUrl?: string
  businessData?: { httpUrl?: string }
  [field: string]: unknown
}

export interface QueryPlan {
  _id: string
  id: string
  name: string
  /** The conditions as JSON text. */
  content: string
}

/** A notice as the message centre gives it, or as a message brings it. */
export interface NotifyRecord {
  notifyId?: string
  id?: string
  /** The address of its account, and its name. */
  from?: string
  room?: string
  attributes?: unknown
  appId?: string
  catid?: string
  cateid?: string
  title?: string
  content?: string
  /** When it came, and when it was read. */
  ctime?: number
  utime?: number
  status?: string
  tenantId?: string
  templateId?: string
  serviceCode?: string
  webUrl?: string
  mobileUrl?: string
  httpUrl?: string
  /** Texts by language, as JSON text. */
  i18nData?: unknown
  zeqData?: unknown
}
