import type { Row } from '#constant/dbSchema'

/** A to-do item as the to-do service gives it, or as a push brings it. All times are milliseconds since 1970. */
export interface TodoRecord {
  primaryId: string | number
  appId?: string
  businessKey?: string
  businessData?: unknown
  buttonConfig?: unknown
  buttons?: unknown
  /** Texts by language. */
  i18nData?: unknown
  commitTsLong?: number
  commitUser?: unknown
  commitUserId?: string
  serviceCode?: string
  content?: string
  createTsLong?: number
  /** 0: to do, -1: in no list, all else: done; 11 are the ignored ones. */
  doneStatus?: number
  finishTsLong?: number
  mUrl?: string
  readTs?: number
  richText?: unknown
  tenantId?: string
  title?: string
  updateTsLong?: number
  userId?: string
  webUrl?: string
  /** The cids of its categories of both levels, and of the one that it was filed under. */
  catid1st?: string
  catid2nd?: string
  catid?: string
  innerType?: string | number
  templateId?: string
}

/** `businessData`, `buttonConfig`, `buttons`, `i18nData` and `commitUser` are JSON text. */
export type StoredTodo = Row<'todoMessage'> & { primaryId: string }

/** `i18n` is JSON text. */
export type StoredTodoCategory = Row<'todoCategory'> & { id: string; cid: string; pcid: string }

/** One entry of the menu: `num` categories share its code. */
export type TodoCategoryGroup = StoredTodoCategory & { num: number }

/** 0 shows what is to do, all else what is done. */
export type TodoView = number
