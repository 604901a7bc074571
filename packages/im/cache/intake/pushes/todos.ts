import { type Fields, fieldsOf, givenFields, numberIn, textOf } from '#common/json'
import type { Push } from '#im/client'
import { KWIMCache } from '../../cache'
import { todoEntry, updateTodoEntry } from '../../todos/entry'
import type { DigestUpdate, TodoUpdate } from '../../types'
import type { PushHandler, PushHandlers } from './handler'

const IGNORED = 11

const todos = () => KWIMCache.getTodoManager()
const table = () => KWIMCache.database.todoMessage
const page = () => KWIMCache.callbacks

/** The entry of the to-do centre counts anew. */
function updateEntry({ attributes }: Push, update: DigestUpdate = {}) {
  const { todoCount, unReadCount, unReadCountV2 } = attributes
  return updateTodoEntry({
    todoCount: numberIn(todoCount),
    unReadCount: numberIn(unReadCountV2 ?? unReadCount),
    ...update,
  })
}

/** The to-do that a push is about, with its key. */
const about =
  (handle: (push: Push, detail: Fields, primaryId: string) => void): PushHandler =>
  push => {
    const { detailData } = push.attributes
    const detail = fieldsOf(detailData)
    if (detailData) handle(push, detail, textOf(detail.primaryId) || textOf(detail.id))
  }

const latestReadTs = (detail: Fields) => ({ latestReadTs: numberIn(detail.latestReadTs) })

export const todoPushes: PushHandlers = {
  TODO_ADD: about((push, detail, primaryId) => {
    const todo = todos().updateCache(detail as TodoUpdate)
    updateEntry(push)
    void table().insertTodo({ ...detail, primaryId, readTs: -1 })
    page().onTodoAdded?.(todo, push)
  }),

  TODO_DELETE: about((push, detail, primaryId) => {
    const doneStatus = numberIn(detail.doneStatus) ?? IGNORED
    todos().removeCache(primaryId)
    todos().changes.note(primaryId, { doneStatus })
    const shown = todoEntry()?.message
    if (shown?.id === primaryId) shown.doneStatus = doneStatus
    updateEntry(push)
    void table().insertTodo({ ...detail, primaryId })
    page().onTodoDeleted?.(push)
  }),

  TODO_DONE: about((push, detail, primaryId) => {
    const todo = todos().get(primaryId)
    const entry = todoEntry()
    if (todo) todos().updateCache(detail as TodoUpdate)
    else if (entry?.message?.id === primaryId) {
      entry.message = todos().updateCache(detail as TodoUpdate)
    }
    updateEntry(push)
    const change = givenFields({
      doneStatus: numberIn(detail.doneStatus) || 1,
      readTs: numberIn(detail.readTs),
      finishTsLong: numberIn(detail.finishTsLong),
      webUrl: textOf(detail.webUrl) || undefined,
    })
    todos().changes.note(primaryId, change)
    void table().updateTodoState({ primaryId, ...change })
    page().onTodoDone?.(todo, push)
  }),

  TODO_LATEST_READ: about((push, detail, primaryId) => {
    if (todos().get(primaryId)) todos().updateCache(detail as TodoUpdate)
    const entry = updateEntry(push, latestReadTs(detail))
    page().onTodoLastRead?.(entry, push)
  }),

  TODO_READ: about((push, { doneStatus: _doneStatus, ...detail }, primaryId) => {
    const todo = todos().get(primaryId)
    if (todo) todos().updateCache(detail as TodoUpdate)
    updateEntry(push, latestReadTs(detail))
    const change = givenFields({ readTs: numberIn(detail.readTs) })
    todos().changes.note(primaryId, change)
    void table().updateTodoState({ primaryId, ...change })
    page().onTodoRead?.(todo, push)
  }),

  TODO_IGNORE_ALL(push) {
    const entry = todoEntry()
    if (entry) entry.message = undefined
    updateEntry(push, { todoCount: 0, unReadCount: 0 })
    for (const id of todos().keys()) todos().updateCache({ id, doneStatus: IGNORED })
    const finishTsLong = KWIMCache.clock.now()
    todos().changes.noteAll('ignored', todo =>
      todo.doneStatus ? todo : { ...todo, doneStatus: IGNORED, finishTsLong },
    )
    void table().updateAllTodoState({ finishTsLong })
    void table().updateAllCateCount()
    page().onAllTodosIgnored?.()
  },

  TODO_IGNORE_CANCEL: about((push, detail, primaryId) => {
    const doneStatus = numberIn(detail.doneStatus) ?? 0
    updateEntry(push)
    todos().changes.note(primaryId, { doneStatus })
    void table().updateTodoState({ primaryId, doneStatus })
    page().onTodoCancel?.(detail)
  }),
}
