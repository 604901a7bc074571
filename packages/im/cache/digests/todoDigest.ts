import { notBuilt } from '../notBuilt'
import type { IMTodo } from '../todos/todo'
import type { DigestUpdate } from '../types'
import { DigestEntry, type TodoCentre } from './entry'

/** The entry of the to-do centre. */
export class IMTodoDigest extends DigestEntry {
  readonly state = 'exists'
  declare from?: TodoCentre
  declare message?: IMTodo
  mute = false
  todoCount = 0
  latestReadTs = 0

  build(_update: DigestUpdate): void {
    notBuilt('IMTodoDigest.build')
  }

  onTodoCountChanged(): void {
    notBuilt('IMTodoDigest.onTodoCountChanged')
  }

  sysInfo(_update: DigestUpdate): void {
    notBuilt('IMTodoDigest.sysInfo')
  }

  sysInfoByNet(_update: DigestUpdate): void {
    notBuilt('IMTodoDigest.sysInfoByNet')
  }
}
