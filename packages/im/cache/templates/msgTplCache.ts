/*
 * Holds message templates by id and, in a list of their own, the icons of services. A start loads
 * both from the local database, reports that, and then asks the service for what is newer than the
 * stored time. Templates still lacking later are gathered by the lookups, which put their answers
 * into this same cache through `updateCache`.
 */
import type { Clock } from '#common/clock'
import { fromJson, recordsOf } from '#common/json'
import { logger } from '#common/logger'
import { BaseList } from '#im/client'
import { KWIMCache } from '../cache'
import type { GetTemplates } from '../types'
import { IMMsgTemplate } from './msgTemplate'
import { type TemplateLookup, TemplateLookups } from './templateLookups'
import { type TemplateStart, TemplateStore } from './templateStore'

export interface AppIcon {
  icon: string
  iconFont: string
}

/** A service of a tenant, whose to-dos and notifications show its icon. */
export interface IconService {
  tenantId?: string | number
  serviceCode?: string
}

type ServiceIcon = IconService & { serviceIcon?: string; serviceIconFont?: string }

/**
 * A tenant of 7 and one of '7' give the same key, and a missing code leaves "7_".
 */
const keyOf = ({ tenantId, serviceCode }: IconService) => `${tenantId}_${serviceCode ?? ''}`

/** The templates of messages, and the icons of the services that send them. */
export class MsgTplCache extends TemplateStore<IMMsgTemplate> {
  /** By tenant and service: "7_code". */
  readonly appIconInfos = new BaseList<AppIcon>()
  private readonly lookups: TemplateLookups

  constructor(clock: Clock) {
    super(IMMsgTemplate, {
      stamp: 'TQE_MSG_TPL_TIME',
      // These functions look up the database and the chat when called, not when the cache is
      // constructed.
      read: () => KWIMCache.database.template.getMsgTPLList(),
      write: templates => KWIMCache.database.template.insertMsgTPL(templates),
      ask: request => KWIMCache.chat.getMessageTemplate(request),
    })
    this.lookups = new TemplateLookups(clock)
  }

  getIcon(service: IconService): AppIcon | undefined {
    // Without a tenant the key would begin with "undefined", so nothing is looked up.
    return service.tenantId ? this.appIconInfos.get(keyOf(service)) : undefined
  }

  /** Gives the icon that was there before. What the service leaves out stays. */
  updateIcons({ serviceIcon, serviceIconFont, ...service }: ServiceIcon): AppIcon | undefined {
    if (!service.tenantId) return
    const known = this.getIcon(service)
    // An empty string counts as left out, so it cannot erase a known icon.
    this.appIconInfos.set(keyOf(service), {
      icon: serviceIcon || known?.icon || '',
      iconFont: serviceIconFont || known?.iconFont || '',
    })
    return known
  }

  async initCache({
    getTemplates,
    localLoaded,
    remoteLoaded,
    error,
  }: TemplateStart & { getTemplates?: GetTemplates }): Promise<void> {
    // Set before the first wait, so that lookups sent while the table is being read can already
    // reach the service.
    this.lookups.getTemplates = getTemplates
    // The promise settles once the request has been made; its outcome is told through
    // `remoteLoaded` or `error`.
    await this.getLocal(timeStamp => {
      localLoaded?.()
      this.getRemote({ timeStamp, success: remoteLoaded, error })
    })
  }

  protected override async loadStored(): Promise<number> {
    // `getLocal` comes through here, so the icons have been read before `localLoaded` is called.
    const [timeStamp] = await Promise.all([super.loadStored(), this.loadIcons()])
    return timeStamp
  }

  private async loadIcons(): Promise<void> {
    // A failure ends here, since a rejection would make `loadStored` fail and lose the templates
    // as well.
    try {
      const icons = await KWIMCache.database.manager.readCache({ keyword: 'app_icons' })
      for (const icon of recordsOf(fromJson(icons || '[]'))) this.updateIcons(icon as ServiceIcon)
    } catch (err) {
      logger.warn({ message: '读取本地应用图标失败', extra: { err } })
    }
  }

  /** Asks for a template together with others. */
  getBatchTemplates(lookup: TemplateLookup): void {
    this.lookups.add(lookup)
  }
}
