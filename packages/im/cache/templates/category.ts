import { BaseList } from '#im/client'

export interface CategoryUpdate {
  id?: string
  defName?: string | null
  cid?: string | number
}

/** A category of notifications or of to-dos. */
export class IMCategory {
  id = ''
  /** What it is called where there is no translation. */
  defName = ''
  cid = ''

  build({ id, defName, cid }: CategoryUpdate): void {
    this.id = id || this.id
    this.defName = defName || this.defName
    this.cid = String(cid || this.cid)
  }
}

export { IMCategory as IMNotifyCategory, IMCategory as IMTodoCategory }

export class CategoryList extends BaseList<IMCategory> {
  updateCates(row: CategoryUpdate): void {
    if (!row.cid) return
    const cid = String(row.cid)
    const category = this.get(cid) ?? this.set(cid, new IMCategory())
    category?.build(row)
  }
}
