import { BaseList, type Callbacks } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { TodoUpdate } from '../types'
import type { IMTodo } from './todo'

interface Answered<Result> {
  success: (result: Result) => void
}

/** What the to-do centre looks up for the cache. */
export interface TodoHandlers {
  joinGroup: (
    query: { gidMemberIdDTOList: { gid: string; memberId: string }[] } & Answered<
      { gid: string; memberId: string; pending: number }[]
    >,
  ) => void
  groupApplyExpand: (query: {
    apply_ids: { gid: string; fromId: string }[]
    businessKeys: Record<string, string[]>
    success: (
      results: { gid: string; fromId?: string; status: number }[],
      businessKeys: Record<string, string[]>,
    ) => void
  }) => void
  joinSpace: (
    query: { token?: string; sign?: string; id: string } & Answered<Record<string, { pending: number }>>,
  ) => void
}

/** Which to-dos an answer is about. */
export interface PendingQuery {
  gid?: string | number
  memberId?: string | number
  applyId?: string | number
  businessKey?: string
  businessKeyReg?: RegExp
}

type Page = Callbacks<{ isEnd: boolean }>

/** The to-dos that are loaded, the oldest first, and lists of them by status and by kind. */
export class TodoCache extends BaseList<IMTodo> {
  readonly todoList = new BaseList<BaseList<IMTodo>>()
  todoStyle = 1
  handler: Partial<TodoHandlers> = {}
  querying = false

  newTodoMessage(_update?: TodoUpdate): IMTodo | undefined {
    return notBuilt('TodoCache.newTodoMessage')
  }

  updateCache(_update: TodoUpdate): IMTodo | undefined {
    return notBuilt('TodoCache.updateCache')
  }

  updateCacheByTypeNameAndStatus(_id: string): void {
    notBuilt('TodoCache.updateCacheByTypeNameAndStatus')
  }

  updateCacheByStatus(_id: string): void {
    notBuilt('TodoCache.updateCacheByStatus')
  }

  toggleCacheByTypeNameAndStatus(_id: string): void {
    notBuilt('TodoCache.toggleCacheByTypeNameAndStatus')
  }

  toggleCacheByStatus(_id: string): void {
    notBuilt('TodoCache.toggleCacheByStatus')
  }

  removeCache(_id: string): IMTodo | undefined {
    return notBuilt('TodoCache.removeCache')
  }

  getToDoList(_status: number, _typeName?: string): IMTodo[] {
    return notBuilt('TodoCache.getToDoList')
  }

  renderToDoList(status: number, typeName?: string): IMTodo[] {
    return this.getToDoList(status, typeName)
  }

  getShowInterval(_id: string): void {
    notBuilt('TodoCache.getShowInterval')
  }

  updateDigest(_id: string): void {
    notBuilt('TodoCache.updateDigest')
  }

  updatePendingCache(_id: string): void {
    notBuilt('TodoCache.updatePendingCache')
  }

  setHandler(_handlers: Partial<TodoHandlers>): void {
    notBuilt('TodoCache.setHandler')
  }

  sysPending(_query: PendingQuery, _value: unknown): void {
    notBuilt('TodoCache.sysPending')
  }

  getJoinGroupPending(_id: string): void {
    notBuilt('TodoCache.getJoinGroupPending')
  }

  getGroupApplyExpandPending(_id: string): void {
    notBuilt('TodoCache.getGroupApplyExpandPending')
  }

  getJoinSpacePending(_id: string): void {
    notBuilt('TodoCache.getJoinSpacePending')
  }

  sendToDoReadedReceipts(_todo: { id: string; tenantId: string }): void {
    notBuilt('TodoCache.sendToDoReadedReceipts')
  }

  sendToDoReceipts(): void {
    notBuilt('TodoCache.sendToDoReceipts')
  }

  getHistoryTodo(_query: { todoState?: string | number; pageSize?: number } & Page): void {
    notBuilt('TodoCache.getHistoryTodo')
  }

  getHistoryTodo2(_query: { status: number; typeName?: string; limit?: number; skip?: number } & Page): void {
    notBuilt('TodoCache.getHistoryTodo2')
  }

  ignoreAllTodoMessage(_options: { ids?: string[] } & Callbacks): void {
    notBuilt('TodoCache.ignoreAllTodoMessage')
  }

  clearCache(): void {
    this.clear()
    this.todoList.clear()
  }

  destory(): void {
    this.clearCache()
  }
}
