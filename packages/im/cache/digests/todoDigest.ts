import { numberIn } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { KWIMCache } from '../cache'
import type { IMTodo } from '../todos/todo'
import type { DigestUpdate, TodoUpdate } from '../types'
import { persist } from '../persist'
import { DigestEntry, type TodoCentre } from './entry'

const isOpen = (todo: IMTodo) => todo.doneStatus === 0

/** The entry of the to-do centre. It shows the newest open to-do. */
export class IMTodoDigest extends DigestEntry {
  readonly state = 'exists'
  declare from: TodoCentre
  declare message?: IMTodo
  mute = false
  /** As the service counts, at the start (`loading.ts`) and in its pushes (`intake/pushes/todos.ts`). */
  todoCount = 0
  /** The service has said how many there are. The entry may be older than that: settings tell whether it is muted. */
  isCounted = false
  latestReadTs = 0

  constructor() {
    super()
    const { id, name, photo } = KWIMCache.getConfig().TODO_CONFIG
    this.id = id
    this.type = 'todo'
    this.from = { name, photo, loadedInfo: true, getPhotoUrl: () => photo }
  }

  build(update: DigestUpdate): void {
    const before = this.todoCount
    const count = numberIn(update.todoCount)
    this.mute = update.mute ?? this.mute
    this.todoCount = Math.max(0, count ?? before)
    // of somebody without any, the service's summary may name no number
    this.isCounted ||= count !== undefined || update.updateByNet === true
    this.unreadNum = Math.max(0, numberIn(update.unReadCount) ?? this.unreadNum)
    this.latestReadTs = Math.max(this.latestReadTs, update.latestReadTs ?? 0)
    this.sysInfo(update)
    if (this.todoCount && this.todoCount !== before) this.onTodoCountChanged()
    KWIMCache.changed(this)
  }

  sysInfo(update: DigestUpdate): void {
    const todo = update.message as IMTodo | undefined
    if (update.updateByNet) this.sysInfoByNet(update)
    else if (todo && (isOpen(todo) ? todo.createTime >= this.dateline : todo.id === this.message?.id)) {
      this.show(todo)
    }
    if (!this.message || !isOpen(this.message)) this.show()
    this.sortTime = this.dateline
  }

  /** The service knows which one is the newest. */
  sysInfoByNet({ message }: DigestUpdate): void {
    this.show(message as IMTodo | undefined)
  }

  /** There are others than the one that was shown. */
  onTodoCountChanged(): void {
    if (this.message) return
    persist('newest to-do', KWIMCache.chat.getHistoryTodo2, {
      watch: KWIMCache.getDigestManager().recounts.watch(this.id),
      status: 'todo',
      skip: 0,
      limit: 1,
      success: answer => {
        if (KWIMCache.getDigestManager().get(this.id) !== this) return
        const [newest] = (Array.isArray(answer) ? answer : (answer.list ?? [])) as TodoUpdate[]
        const message = newest && KWIMCache.getTodoManager().updateCache(newest)
        if (message) KWIMCache.getDigestManager().updateCache({ id: this.id, message })
      },
      error: err => logger.info({ message: 'tododigest onTodoCountChanged', extra: { err } }),
    })
  }

  private show(todo?: IMTodo): void {
    if (!todo || !isOpen(todo)) {
      this.message = undefined
      this.dateline = 0
      this.digest = lang('还没有待处理通知～')
      return
    }
    this.message = todo
    this.dateline = Math.max(todo.createTime, this.dateline)
    this.digest = todo.title || this.digest
  }
}
