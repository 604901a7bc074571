import { BaseList, type Callbacks } from '#im/client'
import { notBuilt } from '../notBuilt'
import { CategoryList, type CategoryUpdate, type IMCategory } from './category'

export interface TodoTypeUpdate {
  id?: string
  typeName?: string
  name?: string
  /** Names by language. */
  i18n?: Record<string, string>
}

/** A kind of to-do. */
export class IMTodoType {
  id = ''
  name = ''
  i18n: Record<string, string> = {}

  build(update: TodoTypeUpdate): void {
    Object.assign(this, update)
  }
}

/** The kinds of to-dos, by their ids, and their first categories. */
export class TodoTypeCache extends BaseList<IMTodoType> {
  /** By `cid`. */
  readonly cateList = new CategoryList()

  updateCache(_update: TodoTypeUpdate): IMTodoType | undefined {
    return notBuilt('TodoTypeCache.updateCache')
  }

  getRemote(_options: Callbacks<void>): void {
    notBuilt('TodoTypeCache.getRemote')
  }

  async initCache(_options?: object): Promise<void> {
    notBuilt('TodoTypeCache.initCache')
  }

  updateCates(row: CategoryUpdate): void {
    this.cateList.updateCates(row)
  }

  getCate(cid: string): IMCategory | undefined {
    return this.cateList.get(cid)
  }
}
