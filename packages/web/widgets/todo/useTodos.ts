import { onScopeDispose, ref, shallowRef } from 'vue'
import { TodoWidgetMessage } from '#common/constants'
import { fieldsOf, numberIn, readFields, textOf } from '#common/json'
import { laterChanges } from '#common/laterChanges'
import { logger } from '#common/logger'
import { bridge, hearShell } from '#common/shell'
import { isError, serviceApi } from '#http'
import type { TodoRecord } from '#http/messageCenterRecords'
import { useUserStore } from '#web/base'
import { pageSize, usePages } from '#web/shared/paging/usePages'

type Order = 'asc' | 'desc'

const {
  TODO_ADD,
  TODO_COUNT_REPLY,
  TODO_DELETE,
  TODO_DONE,
  TODO_IGNORE_CANCEL,
  TODO_READ,
  TODO_REFRESH,
  TODO_REQUEST_COUNT,
  TODO_SORT_CHANGE,
} = TodoWidgetMessage

export const tellMain = (type: string, data?: unknown) =>
  bridge()?.dataSync.sendToMessager('dataSync.todolistData', { type, data })

const idOf = (record: unknown) => {
  const { primaryId, id } = fieldsOf(record)
  return textOf(primaryId) || textOf(id)
}
const timeOf = ({ createTsLong = 0 }: TodoRecord) => createTsLong
const orderOf = (value: unknown): Order => (value === 'asc' ? 'asc' : 'desc')

/** The user's open to-dos: a page at a time from the service, and kept current by what the main page tells. */
export function useTodos(readStoredOrder: () => Promise<unknown>) {
  const rows = shallowRef<TodoRecord[]>([])
  /** Of all that are open, listed or not. Nothing until the main page has said it. */
  const count = ref<number>()
  let order: Order = 'desc'
  /** The user has chosen it since the start. */
  let isChosen = false
  const known = new Set<string>()
  /** What happened while a page was on its way, which does not know of it. */
  const gone = new Set<string>()
  const come = new Map<string, TodoRecord>()
  const readings = laterChanges<TodoRecord>(idOf)
  let withLaterChanges = readings.begin()
  /** The next page takes the place of what is shown. */
  let isAnew = true

  async function ask(pageNo: number): Promise<TodoRecord[]> {
    gone.clear()
    come.clear()
    withLaterChanges = readings.begin()
    const userId = useUserStore().userInfo.vlt_user_id
    const request = { pageNo, pageSize, userId, sortType: order, itemStatus: 'todo' }
    const reply = await serviceApi.todoCenter.getTodolistByNet(request)
    if (!isError(reply) && reply.flag === 0) return reply.result ?? []
    logger.error({ message: '获取待办组件列表失败', extra: { pageNo } })
    throw reply
  }

  function take(page: TodoRecord[]) {
    const before = isAnew ? [] : rows.value
    isAnew = false
    const listed = new Set(before.map(idOf))
    const added = page.filter(item => !listed.has(idOf(item)) && !gone.has(idOf(item)))
    for (const item of page) known.add(idOf(item))
    rows.value = [...before, ...added.map(withLaterChanges)]
    const hasMore = page.length === pageSize
    for (const item of come.values()) place(withLaterChanges(item), !hasMore)
    return { isNew: added.length > 0, hasMore }
  }

  const pages = usePages({
    event: '获取待办组件列表',
    ask,
    take,
    held: (): number => rows.value.length,
    isQuiet: true,
  })

  function restart() {
    isAnew = true
    pages.restart()
  }

  /** Lists it where it belongs, unless its place lies beyond the part that has been loaded. */
  function place(item: TodoRecord, isWhole = pages.isEnd.value) {
    const last = rows.value.at(-1)
    const direction = order === 'desc' ? -1 : 1
    const compare = (one: TodoRecord, other: TodoRecord) => direction * (timeOf(one) - timeOf(other))
    const isListed = rows.value.some(row => idOf(row) === idOf(item))
    if (isListed || (last && !isWhole && compare(item, last) > 0)) return
    rows.value = [...rows.value, item].sort(compare)
  }

  function add(item: TodoRecord, todoCount?: unknown) {
    const id = idOf(item)
    const isKnown = !id || known.has(id)
    // A page may have brought it after the count was told.
    const next = count.value === undefined || isKnown ? count.value : count.value + 1
    count.value = numberIn(todoCount) ?? next
    if (isKnown) return
    known.add(id)
    gone.delete(id)
    come.set(id, item)
    place(item)
  }

  function remove(id: string, todoCount: unknown) {
    count.value = numberIn(todoCount) ?? count.value
    // It may come back.
    known.delete(id)
    gone.add(id)
    come.delete(id)
    rows.value = rows.value.filter(item => idOf(item) !== id)
  }

  function begin() {
    tellMain(TODO_REQUEST_COUNT)
    restart()
  }

  const changes: Record<string, (data: unknown) => void> = {
    [TODO_COUNT_REPLY]: data => (count.value = numberIn(fieldsOf(data).todoCount) ?? count.value),
    [TODO_ADD](data) {
      const { detailData, todoCount } = fieldsOf(data)
      add(detailData as TodoRecord, todoCount)
    },
    [TODO_IGNORE_CANCEL]: data => add(data as TodoRecord),
    [TODO_DONE]: data => remove(idOf(data), fieldsOf(data).todoCount),
    [TODO_DELETE]: data => remove(idOf(fieldsOf(data).detailData), fieldsOf(data).todoCount),
    [TODO_READ](data) {
      const { readTs, ...detail } = fieldsOf(fieldsOf(data).detailData)
      readings.note(idOf(detail), { readTs: numberIn(readTs) })
      const read = (item: TodoRecord) => ({ ...item, readTs: numberIn(readTs) })
      rows.value = rows.value.map(item => (idOf(item) === idOf(detail) ? read(item) : item))
    },
    [TODO_SORT_CHANGE](data) {
      order = orderOf(data)
      isChosen = true
      restart()
    },
    [TODO_REFRESH]: begin,
  }
  onScopeDispose(
    hearShell({
      'dataSync.todolistData': ({ type, data }) => {
        if (Object.hasOwn(changes, type)) changes[type]!(data)
      },
    }),
  )

  /** The order that the user has chosen in the to-do centre. */
  async function readOrder() {
    const reply = await serviceApi.todoCenter.getSettingInfo()
    const { todoSort } = isError(reply) ? {} : readFields(reply.result?.content)
    return fieldsOf(todoSort).sortType ?? (await readStoredOrder())
  }
  void readOrder()
    .then(kept => void (isChosen || (order = orderOf(kept))))
    .catch((error: unknown) => logger.warn({ message: '读取待办排序失败', extra: { error } }))
    .finally(begin)

  return { ...pages, rows, count }
}
