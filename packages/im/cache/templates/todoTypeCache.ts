/*
 * Keeps the kinds of to-dos in a list by id. A kind that comes without an id gets the MD5 of its
 * name in hex, so the same name leads to the same entry wherever it comes from. Entries enter
 * through `updateCache`, which `getRemote` feeds with the service's templates. Categories lie
 * apart in `cateList`, which `initCache` fills from the local database.
 */
import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { recordsIn } from '#common/json'
import { BaseList, type Callbacks } from '#im/client'
import { KWIMCache } from '../cache'
import { persist } from '../persist'
import { CategoryList, type CategoryUpdate, type IMCategory } from './category'

export interface TodoTypeUpdate {
  id?: string
  typeName?: string
  name?: string
  /** Names by language. */
  i18n?: Record<string, string>
}

/** Stands for every kind in the lists of to-dos. */
export const ALL = '全部'

/** The service names kinds of to-dos, and gives them no ids. */
export const todoTypeId = (typeName: string) => bytesToHex(md5(utf8ToBytes(typeName)))

/** A kind of to-do. */
export class IMTodoType {
  id = ''
  name = ''
  i18n: Record<string, string> = {}

  build({ id, name, typeName, i18n }: TodoTypeUpdate): void {
    // The first id stays, while a later name or set of translations replaces the former one.
    this.id ||= id || (typeName ? todoTypeId(typeName) : '')
    this.name = name || typeName || this.name
    this.i18n = i18n ?? this.i18n
  }
}

/** The kinds of to-dos, by their ids, and their first categories. */
export class TodoTypeCache extends BaseList<IMTodoType> {
  /** By `cid`. */
  readonly cateList = new CategoryList()

  updateCache(update: TodoTypeUpdate): IMTodoType | undefined {
    // `typeName` goes before `name` when the id has to be derived.
    const name = update.typeName || update.name
    const id = update.id || (name && todoTypeId(name))
    if (!id) return
    const type = this.get(id) ?? this.set(id, new IMTodoType())
    // The id is passed on because `build` derives one from `typeName` only, and an update with
    // just a `name` would leave it empty.
    type?.build({ ...update, id })
    return type
  }

  getRemote({ success, error }: Callbacks<void>): void {
    // Entered before the request, so this entry is there even if the request fails.
    this.updateCache({ typeName: ALL, i18n: { zh_TW: ALL, en_US: 'All', zh_CN: ALL } })
    persist('getTodoTypeTemplate', KWIMCache.chat.getTodoTypeTemplate, {
      sessionId: KWIMCache.getSessionId(),
      accessToken: KWIMCache.getAccessToken(),
      success: ({ result }) => {
        for (const type of recordsIn(result)) this.updateCache(type)
        success?.()
      },
      error,
    })
  }

  async initCache(): Promise<void> {
    const categories = await KWIMCache.database.todoMessage.getTodoCate()
    for (const category of categories ?? []) this.updateCates(category)
  }

  updateCates(row: CategoryUpdate): void {
    this.cateList.updateCates(row)
  }

  getCate(cid: string): IMCategory | undefined {
    return this.cateList.get(cid)
  }
}
