import { KWIMCache } from '../cache'
import { CategoryList, type CategoryUpdate, type IMCategory } from './category'
import { IMNotifyTemplate } from './msgTemplate'
import { type TemplateStart, TemplateStore } from './templateStore'

/** The templates of notifications, one for each tab, and their categories. */
export class NotifyTplCache extends TemplateStore<IMNotifyTemplate> {
  /** By `cid`. */
  readonly cateList = new CategoryList()

  constructor() {
    super(IMNotifyTemplate, {
      stamp: 'TQE_NOTIFY_TPL_TIME',
      read: () => KWIMCache.database.template.getNotifyTPLList(),
      write: templates => KWIMCache.database.template.insertNotifyTPL(templates),
      ask: request => KWIMCache.chat.getNotifyTemplate(request),
    })
  }

  /** The table has neither names nor icons, so the service is asked for everything each time. */
  async initCache({ localLoaded, remoteLoaded, error }: TemplateStart): Promise<void> {
    const local = this.loadStored()
    localLoaded?.()
    this.getRemote({ timeStamp: 0, success: remoteLoaded, error })
    const categories = await KWIMCache.database.notify.getNotifyCate()
    for (const category of categories ?? []) this.updateCates(category)
    await local
  }

  updateCates(row: CategoryUpdate): void {
    this.cateList.updateCates(row)
  }

  getCate(cid: string): IMCategory | undefined {
    return this.cateList.get(cid)
  }
}
