import { BaseList, type Callbacks } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { GetTemplates, TemplateUpdate } from '../types'
import { IMMsgTemplate } from './msgTemplate'

export interface AppIcon {
  icon: string
  iconFont: string
}

/** A service of a tenant, whose to-dos and notifications show its icon. */
export interface IconService {
  tenantId?: string | number
  serviceCode?: string
}

export interface TemplateStart {
  localLoaded?: () => void
  remoteLoaded?: () => void
  error?: Callbacks['error']
}

export type TemplatePull = { timeStamp?: number } & Callbacks<void>

/** The templates of messages, and the icons of the services that send them. */
export class MsgTplCache extends BaseList<IMMsgTemplate> {
  /** By tenant and service: "7_code". */
  readonly appIconInfos = new BaseList<AppIcon>()

  updateCache(update: TemplateUpdate): IMMsgTemplate | undefined {
    if (!update.id) return
    const template = this.get(update.id) ?? this.set(update.id, new IMMsgTemplate())
    template?.build(update)
    return template
  }

  getIcon({ tenantId, serviceCode = '' }: IconService): AppIcon | undefined {
    return tenantId ? this.appIconInfos.get(`${tenantId}_${serviceCode}`) : undefined
  }

  updateIcons(
    _service: IconService & { serviceIcon?: string; serviceIconFont?: string },
  ): AppIcon | undefined {
    return notBuilt('MsgTplCache.updateIcons')
  }

  initCache(_options: TemplateStart & { getTemplates?: GetTemplates }): void {
    notBuilt('MsgTplCache.initCache')
  }

  getLocal(_done: (timeStamp: number) => void): void {
    notBuilt('MsgTplCache.getLocal')
  }

  getStoraged(_done: (stored: { storaged: object[]; timeStamp: number }) => void): void {
    notBuilt('MsgTplCache.getStoraged')
  }

  getRemote(_options: TemplatePull): void {
    notBuilt('MsgTplCache.getRemote')
  }

  /** Asks for a template together with others. `identifier` tells who asks. */
  getBatchTemplates(_lookup: { id: string; identifier: string } & Callbacks<IMMsgTemplate>): void {
    notBuilt('MsgTplCache.getBatchTemplates')
  }
}
