import { BaseList } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { TemplateUpdate } from '../types'
import { CategoryList, type CategoryUpdate, type IMCategory } from './category'
import { IMNotifyTemplate } from './msgTemplate'
import type { TemplatePull, TemplateStart } from './msgTplCache'

/** The templates of notifications, one for each tab, and their categories. */
export class NotifyTplCache extends BaseList<IMNotifyTemplate> {
  /** By `cid`. */
  readonly cateList = new CategoryList()

  updateCache(update: TemplateUpdate): IMNotifyTemplate | undefined {
    if (!update.id) return
    const template = this.get(update.id) ?? this.set(update.id, new IMNotifyTemplate())
    template?.build(update)
    return template
  }

  initCache(_options: TemplateStart): void {
    notBuilt('NotifyTplCache.initCache')
  }

  getLocal(_done: (timeStamp: number) => void): void {
    notBuilt('NotifyTplCache.getLocal')
  }

  getStoraged(_done: (stored: { storaged: object[]; timeStamp: number }) => void): void {
    notBuilt('NotifyTplCache.getStoraged')
  }

  getRemote(_options: TemplatePull): void {
    notBuilt('NotifyTplCache.getRemote')
  }

  updateCates(row: CategoryUpdate): void {
    this.cateList.updateCates(row)
  }

  getCate(cid: string): IMCategory | undefined {
    return this.cateList.get(cid)
  }
}
