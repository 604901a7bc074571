import { textOf } from '#common/json'
import { laterChanges } from '#common/laterChanges'
import type { TodoRecord } from '#http/messageCenterRecords'
import { BaseList } from '#im/client'
import { KWIMCache } from '../cache'
import { ALL, todoTypeId } from '../templates/todoTypeCache'
import type { TodoUpdate } from '../types'
import { IMTodo } from './todo'

const byTime = (one: IMTodo, other: IMTodo) => one.createTsLong - other.createTsLong

/** When the oldest of them was created. Screens put these lists into orders of their own. */
export const oldestTime = (todos: BaseList<IMTodo>): number | undefined =>
  todos.length ? Math.min(...todos.map(({ createTsLong }) => createTsLong)) : undefined

/** The to-dos that are loaded, the oldest first, and lists of them by status and by kind. */
export class TodoStore extends BaseList<IMTodo> {
  /** By status, "0" or "1", and by kind and status. */
  readonly todoList = new BaseList<BaseList<IMTodo>>()
  /** What pushes have said since an answer was asked for. */
  readonly changes = laterChanges<TodoRecord>(({ primaryId }) => String(primaryId))
  /** 0: what is done moves to the other list at once. Else the to-do centre loads that list anew. */
  todoStyle = 1

  /** A to-do that is not cached. */
  newTodoMessage(update?: TodoUpdate): IMTodo | undefined {
    if (!update) return
    const todo = new IMTodo()
    todo.build(update)
    return todo
  }

  updateCache(update: TodoUpdate): IMTodo | undefined {
    const id = textOf(update.primaryId) || textOf(update.id)
    if (!id) return
    const known = this.get(id)
    if (known) {
      known.build(update)
      this.toggleCacheByTypeNameAndStatus(id)
      this.toggleCacheByStatus(id)
    } else {
      this.setInOrder(id, this.newTodoMessage(update)!, byTime)
      KWIMCache.changedList(this)
      this.updateCacheByTypeNameAndStatus(id)
      if (!update.isUpdateByTypeName) this.updateCacheByStatus(id)
    }
    this.updateDigest(id)
    this.getShowInterval(id)
    KWIMCache.getTodoManager().updatePendingCache(id)
    return this.get(id)
  }

  updateCacheByTypeNameAndStatus(id: string): void {
    const todo = this.get(id)
    if (todo?.businessId) this.file(todo, todo.businessId)
  }

  updateCacheByStatus(id: string): void {
    const todo = this.get(id)
    if (todo) this.file(todo, String(todo.status))
  }

  private file(todo: IMTodo, key: string): void {
    const list = this.listOf(key)
    list.set(todo.id, todo, byTime)
    KWIMCache.changedList(list)
  }

  toggleCacheByTypeNameAndStatus(id: string): void {
    const todo = this.get(id)
    if (todo?.businessId) this.toggle(todo, todo.businessId)
  }

  toggleCacheByStatus(id: string): void {
    const todo = this.get(id)
    if (todo) this.toggle(todo, String(todo.status))
  }

  /** Takes the to-do out of the list of its former status. */
  private toggle(todo: IMTodo, key: string): void {
    this.takeOut(todo, key.slice(0, -1) + (1 - todo.status))
    if (this.todoStyle !== 0) return
    const oldest = oldestTime(this.listOf(key))
    // whatever is older comes with the next page
    if (oldest !== undefined && todo.createTsLong >= oldest) this.file(todo, key)
  }

  private takeOut({ id }: IMTodo, key: string): void {
    const list = this.todoList.get(key)
    if (!list?.get(id)) return
    list.remove(id)
    KWIMCache.changedList(list)
  }

  removeCache(id: string): IMTodo | undefined {
    const todo = this.get(id)
    if (!todo) return
    this.takeOut(todo, String(todo.status))
    if (todo.businessId) this.takeOut(todo, todo.businessId)
    this.remove(id)
    KWIMCache.changedList(this)
    return todo
  }

  /** The to-dos of a status and a kind. Until the next `clearCache` it is the same list, which follows the cache. */
  getToDoList(status: number, typeName?: string): IMTodo[] {
    return this.listOf(this.keyOf(status, typeName)).getAll()
  }

  renderToDoList(status: number, typeName?: string): IMTodo[] {
    return this.getToDoList(status, typeName)
  }

  keyOf(status: number, typeName?: string): string {
    const key = String(status === 0 ? 0 : 1)
    return typeName && typeName !== ALL ? `${todoTypeId(typeName)}_${key}` : key
  }

  listOf(key: string): BaseList<IMTodo> {
    return this.todoList.get(key) ?? this.todoList.set(key, new BaseList())!
  }

  /** The time stands above a to-do that came a minute after the one before. */
  getShowInterval(id: string): void {
    const todo = this.get(id)
    if (!todo) return
    const before = this.listOf(String(todo.status)).getPrev(id)
    const pause = before ? todo.createTsLong - before.createTsLong : Infinity
    todo.showInterval = pause >= KWIMCache.getConfig().MESSAGE_MININTERVAL
  }

  /** The conversation list shows the newest one. */
  updateDigest(id: string): void {
    const todo = this.get(id)
    const entry = { type: 'todo', id: KWIMCache.getConfig().TODO_CONFIG.id }
    if (todo) KWIMCache.getDigestManager().updateCache({ ...entry, message: todo })
  }

  clearCache(): void {
    this.clear()
    for (const list of this.todoList.getAll()) {
      list.clear()
      KWIMCache.changedList(list)
    }
    this.todoList.clear()
    KWIMCache.changedList(this)
  }
}
