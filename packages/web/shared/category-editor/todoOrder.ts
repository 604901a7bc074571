import { readFields, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { DBManager } from '#im/database'

/** A category of to-dos, as the database lists the first level. */
export interface TodoCategory {
  id: string
  defName?: string | null
  sortNum?: number | null
  i18n?: string | null
  code?: string | null
  /** How many categories share the code; they are sorted as one. */
  num?: number
  visible?: number | boolean | null
}

export interface SortedTodoCategory extends TodoCategory {
  name: string
  ids: string[]
}

async function todoIdsOf({ id, code, num = 1 }: TodoCategory) {
  if (num <= 1 || !code) return [id]
  const shared = (await DBManager.todoMessage.getCateByCode({ code })) ?? []
  return shared.length ? shared.map(one => one.id) : [id]
}

/** `idsOf` finds the categories that are sorted with one. */
export const readTodoCategories = <Category extends TodoCategory>(
  list: Category[],
  idsOf: (category: Category) => Promise<string[]> = todoIdsOf,
): Promise<SortedTodoCategory[]> =>
  Promise.all(
    list.map(async category => ({
      ...category,
      name: textOf(readFields(category.i18n)[vuexBridge.getLanguage().alias ?? '']) || category.defName || '',
      ids: await idsOf(category),
    })),
  )

export interface TodoCategoryOrder {
  id: string
  sortNum: number
  visible: boolean
}

/** The higher number stands first, and hidden ones have none. Nothing when all is as it was. */
export function todoOrder(shown: SortedTodoCategory[], hidden: SortedTodoCategory[]) {
  const placeOf = (index: number) => shown.length - 1 - index
  const isSame =
    hidden.every(({ visible }) => !visible) &&
    shown.every(({ visible, sortNum }, index) => visible && sortNum === placeOf(index))
  if (isSame) return
  return [
    ...shown.flatMap(({ ids }, index) => ids.map(id => ({ id, sortNum: placeOf(index), visible: true }))),
    ...hidden.flatMap(({ ids }) => ids.map(id => ({ id, sortNum: 0, visible: false }))),
  ] satisfies TodoCategoryOrder[]
}
