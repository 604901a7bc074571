import type { Row } from '#constant/dbSchema'

/** `businessData`, `buttonConfig`, `buttons`, `i18nData` and `commitUser` are JSON text. */
export type StoredTodo = Row<'todoMessage'> & { primaryId: string }

/** `i18n` is JSON text. */
export type StoredTodoCategory = Row<'todoCategory'> & { id: string; cid: string; pcid: string }

/** One entry of the menu: `num` categories share its code. */
export type TodoCategoryGroup = StoredTodoCategory & { num: number }

/** 0 shows what is to do, all else what is done. */
export type TodoView = number
