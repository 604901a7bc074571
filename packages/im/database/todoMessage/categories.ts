/*
 * Writes and queries the categories of the to-do menu, which has two levels: a row below the first
 * carries its parent's `cid` as `pcid`. Nearly every read goes through one `select` that takes a
 * list of conditions, and menu queries group by code because several categories may share one. The
 * view number decides whether counts matter: what is to do is mostly filtered by `totalCount`,
 * what is done is not. Two queries ignore the counts and look for categories among the stored
 * items instead.
 */
import type { CenterCategory } from '#http/messageCenterRecords'
import {
  type CountChange,
  type SortedCategory,
  categoryReader,
  countItem,
  firstLevel,
  ofEntry,
  toCategoryRow,
  toSortedRow,
  visible,
} from '../categoryTable'
import type { DatabaseTools } from '../host'
import { report } from '../outcome'
import { isOneOf } from '../statements'
import { type Pushed, listOf } from '../values'
import type { StoredTodoCategory, TodoCategoryGroup, TodoView } from './records'
import { inView, isToDo } from './views'

type Given<Item> = Item | readonly Item[]
type Cid = string | number

type Entry = 'id' | 'defName' | 'sortNum' | 'i18n' | 'cid' | 'num' | 'code'
type TodoMenuEntry = Pick<TodoCategoryGroup, Entry | 'pcid' | 'source'> &
  Partial<Pick<TodoCategoryGroup, 'totalCount' | 'visible'>>
type EntryCategory = Pick<StoredTodoCategory, 'id' | 'cid' | 'visible' | 'createTs'> &
  Partial<Pick<StoredTodoCategory, 'totalCount'>>

/**
 * A grouped query returns one row for each group. `id`, `cid` and the other plain columns come
 * from a single row of it, so they stand for the entry and not for all `num` categories behind it.
 */
const entryColumns = 'id, defName, sortNum, i18n, cid, count(*) AS num, code'
const hasItems = 'totalCount <> 0'
/**
 * True for a parent as soon as one child has items. If 11 below 1 counts 3 and 21 below 2 counts
 * 0, only cid 1 matches.
 */
const hasItemsBelow = `cid IN (SELECT pcid FROM todoCategory WHERE ${hasItems} AND pcid <> '0')`

/** `totalCount` is how many items a category has to do: as the service last said, and counted on from there. */
export function categories({ dbClient, manager }: DatabaseTools) {
  const select = categoryReader<StoredTodoCategory>(dbClient, 'todoCategory')
  const update = async (data: readonly object[]) =>
    manager.update({ tableName: 'todoCategory', primaryId: 'id', data })

  return {
    // The mapping runs inside the reported function, so an error in it goes to `report` and is not
    // thrown at the caller.
    insertTodoCate: (
      given: Given<Pushed<CenterCategory>>,
      tableName: 'todoCategory' | 'initiateCategory' = 'todoCategory',
    ) => report(async () => manager.insert({ tableName, data: listOf(given).map(toCategoryRow) })),

    /** Keeps the user's order, and what is shown. */
    updateTodoCate: async (given: Given<SortedCategory>) => update(listOf(given).map(toSortedRow)),

    // Picks the two fields by name, so nothing else in the given objects can change a column.
    updateCateTodoCount: async (given: Given<{ id: string; totalCount: number }>) =>
      update(listOf(given).map(({ id, totalCount }) => ({ id, totalCount }))),

    /** Counts one item more or less. */
    caluInitiateCate: (change: CountChange) => countItem(dbClient, 'todoCategory', change),

    // Goes by `cid` and sets the count outright, whereas `updateCateTodoCount` finds its rows by
    // `id`.
    updateInitiateCate: async ({ totalCount = 0, cid = 0 }: { totalCount?: number; cid?: Cid } = {}) =>
      dbClient.execUpdate('UPDATE todoCategory SET totalCount = @totalCount WHERE cid = @cid', {
        totalCount,
        cid,
      }),

    /** Nothing is to do any more. */
    updateAllCateCount: () =>
      report(() => dbClient.execUpdate(`UPDATE todoCategory SET totalCount = 0 WHERE ${hasItems}`)),

    // Not grouped: two categories with one code are two rows here, but a single row with `num` 2
    // in `getTodoCateAll`.
    getTodoCate: () => select([firstLevel]),

    /** The first level, shown or not. */
    getTodoCateAll: () =>
      select<Pick<TodoCategoryGroup, Entry | 'visible'>>([firstLevel], {
        columns: `${entryColumns}, visible`,
        groupBy: 'code',
      }),

    getCateByCode: ({ code, status = 0 }: { code: string; status?: TodoView }) =>
      select<Pick<StoredTodoCategory, 'id' | 'cid'> & Partial<Pick<StoredTodoCategory, 'totalCount'>>>(
        [{ sql: 'code = @code', values: { code } }],
        { columns: isToDo(status) ? 'id, cid, totalCount' : 'id, cid' },
      ),

    /** The menu's entries, and those below some of them. */
    getCateFirst: ({ status = 0 }: { status?: TodoView } = {}) =>
      select<TodoMenuEntry>([firstLevel, visible], {
        columns: `${entryColumns}, pcid, source, ${isToDo(status) ? 'totalCount' : 'visible'}`,
        groupBy: 'code, source',
      }),
    // For done items the second condition is false and drops out, so children without a count
    // appear as well. An empty `pcid` finds nothing.
    getCateSecond: ({ pcid, status = 0 }: { pcid: readonly Cid[]; status?: TodoView }) =>
      select<TodoCategoryGroup>([isOneOf('pcid', 'pcid', pcid), isToDo(status) && hasItems], {
        columns: '*, count(*) AS num',
        groupBy: 'code, source',
      }),

    /** The categories behind one entry: of the first level (`cateType` 1), or below the given parents. */
    getCateByCodeSource({
      code,
      source,
      status = 0,
      cateType = 1,
      pcids = [],
    }: {
      code: string
      source: string
      status?: TodoView
      cateType?: number
      pcids?: readonly Cid[]
    }) {
      const toDo = isToDo(status)
      // To do, a category qualifies through a child with items or through its own. AND binds
      // tighter than OR, so `firstLevel` applies to the second case only, and the outer brackets
      // keep the OR whole beside the other conditions.
      const first = [visible, toDo ? `(${hasItemsBelow} OR ${hasItems} AND ${firstLevel})` : firstLevel]
      // Visibility is not asked for here. The default empty `pcids` matches no row, so a caller
      // that wants the second level has to name the parents.
      const second = ["pcid <> '0'", isOneOf('pcid', 'pcid', pcids), toDo && hasItems]
      return select<EntryCategory>([ofEntry(code, source), ...(cateType === 1 ? first : second)], {
        columns: `id, cid, visible, createTs${toDo ? ', totalCount' : ''}`,
      })
    },

    /** The categories of both levels that have items in a view. */
    getCateFromList: ({ status = 0 }: { status?: TodoView } = {}) =>
      select<Omit<TodoMenuEntry, 'source'>>(
        [
          'visible <> 0',
          `cid IN (SELECT catid1st FROM todoMessage WHERE ${inView(status)} AND catid1st <> '0')`,
        ],
        { columns: `${entryColumns}, pcid${isToDo(status) ? ', totalCount' : ''}`, groupBy: 'code' },
      ),
    getTodoCateSecond({ pcid, status = 0 }: { pcid: readonly Cid[]; status?: TodoView }) {
      // The parents are compared with the items' `catid1st`, not with the categories' `pcid`. The
      // SQL holds placeholders, so `below.values` has to travel along with it.
      const below = isOneOf('catid1st', 'pcid', pcid)
      const filed = `cid IN (SELECT catid2nd FROM todoMessage WHERE ${below.sql} AND ${inView(status)})`
      return select<TodoCategoryGroup>(['visible <> 0', { sql: filed, values: below.values }], {
        columns: '*, count(*) AS num',
        groupBy: 'code',
      })
    },
  }
}
