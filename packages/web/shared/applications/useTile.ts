import { computed } from 'vue'
import { $eventbus } from '#common/eventbus'
import type { UsageEvent } from '#preload/bridge'
import { reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { saveRecentUseItem } from '../recentUse'
import { AppCache, AppRecord, type ListedApp } from './appCache'
import { markAppUsed } from './appMenu'

/** What the tiles of all kinds of applications take. */
export interface TileProps {
  /** The application's `tqeId`. */
  id?: string
  serviceCode?: string
  /** The application as its list has it: it stands in while the cache has no record. */
  app?: ListedApp
  isSearch?: boolean
  /** A web application that the search has found; the cache need not know it. */
  webAppItem?: Partial<ListedApp> & { logo?: string }
  isNeedShowNew?: boolean
  isCommon?: boolean
  /** Offers the menu. */
  isMoreOperScene?: boolean
  searchKeyWord?: string
}

function standInFor({ app, isSearch, webAppItem }: TileProps) {
  if (app) {
    const { serviceCode, serviceName, serviceIcon } = app
    return new AppRecord({ ...app, id: serviceCode, name: app.name || serviceName, icon: serviceIcon })
  }
  return isSearch && webAppItem ? new AppRecord({ ...webAppItem, icon: webAppItem.logo }) : undefined
}

/** The application of a tile, and what its opening leaves behind. */
export function useTile(props: TileProps) {
  const record = computed(() => AppCache.get(props.serviceCode ?? '') ?? standInFor(props))

  function report({ id, name }: AppRecord, more: Partial<UsageEvent>) {
    reportUsage({ servicecode: id, servicename: name, dtxt: `open_app_${id}`, ...more })
    if (!props.isNeedShowNew || !props.serviceCode) return
    markAppUsed({
      token: vuexBridge.getLogonUser()?.token,
      serviceCode: props.serviceCode,
      success: () => $eventbus.$emit('refreshCommonAppData'),
    })
  }

  /** The application opens whatever becomes of this. */
  function keepUse(
    app: AppRecord,
    entry: { id?: string; serviceCode?: string } = {},
    more: Partial<UsageEvent> = {},
    failed: (error: unknown) => void = () => {},
  ) {
    try {
      report(app, more)
    } catch (error) {
      failed(error)
    }
    $eventbus.$emit('onSaveUsedRecord', app.id)
    const item = {
      id: entry.id || props.id || app.id,
      type: 'app',
      name: app.name,
      icon: app.logo || app.icon,
      serviceCode: entry.serviceCode || app.serviceCode || app.id || props.serviceCode || '',
    }
    const callback = (lists: Parameters<typeof vuexBridge.getCommit<'UPDATE_RECENT_USE'>>[1]) =>
      vuexBridge.getCommit('UPDATE_RECENT_USE', lists)
    saveRecentUseItem({ item, callback }).catch(() => {})
  }

  return { record, keepUse }
}
