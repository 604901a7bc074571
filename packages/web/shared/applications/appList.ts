import { vuexBridge } from '#common/vuexBridge'
import { type AppCategory } from '#http/callbacks/applications'
import { type AppRecord as AppRow, DBManager } from '#im/database'
import { AppCache, type AppRecord, type ListedApp } from './appCache'

export type StoredApp = ListedApp & Pick<AppRow, 'isCommon' | 'categoryId' | 'qzId'>

function readNames(names: ListedApp['serviceNameMultiLangText']) {
  if (typeof names !== 'string') return names
  try {
    return (JSON.parse(names) ?? undefined) as Record<string, string> | undefined
  } catch {
    return undefined
  }
}

/** An application's name in the page's language. */
export function getAppName({ serviceNameMultiLangText, name, serviceName }: AppRecord) {
  const { alias = '' } = vuexBridge.getLanguage()
  return readNames(serviceNameMultiLangText)?.[alias] || name || serviceName
}

/** Fits the service's records to the screens, in their place, and keeps what they tell. */
export function normalizeAppList(apps: ListedApp[]): void {
  const { alias = '' } = vuexBridge.getLanguage()
  for (const app of apps) {
    const names = readNames(app.serviceNameMultiLangText)
    Object.assign(app, {
      id: app.serviceCode,
      serviceNameMultiLangText: names,
      name: names?.[alias] || app.serviceName,
      icon: app.serviceIcon,
      app_type: app.serviceType,
      temped: false,
    })
    AppCache.updateCache({ ...app, id: app.serviceCode })
  }
}

interface Categories {
  list: AppCategory[]
  currentQzId?: string
  currentUserId?: string
}

/** The categories for the next start, without their applications. */
export const saveAppCategories = ({ list, currentQzId = '', currentUserId = '' }: Categories) =>
  DBManager.manager.saveCache({
    keyword: `appcategory_${currentQzId}_${currentUserId}`,
    value: JSON.stringify(list.map(({ id, name, code, type }) => ({ id, name, code, type }))),
  })

/** Replaces the stored applications of the user's tenant. Which of them are common ones, only the table knows. */
export async function saveAppListToDb(apps: StoredApp[]): Promise<void> {
  const vltUserId = vuexBridge.getLogonUser()?.vlt_user_id
  const common = await DBManager.application.queryApps({ conditions: { isCommon: 1, vltUserId } })
  if (!common) return
  for (const { serviceCode } of common) {
    const app = apps.find(one => one.serviceCode === serviceCode)
    if (app) app.isCommon = 1
  }
  await DBManager.application.deleteAllApps()
  await DBManager.application.insertApps(apps)
}

/** What `saveAppListToDb` kept of the user's tenant, as the service sent it. */
export async function readAppListFromDb(): Promise<ListedApp[]> {
  const vltUserId = vuexBridge.getLogonUser()?.vlt_user_id
  const rows = (await DBManager.application.queryApps({ conditions: { vltUserId } })) ?? []
  return rows.map(row => ({
    serviceCode: row.serviceCode ?? '',
    serviceName: row.serviceName ?? '',
    serviceNameMultiLangText: row.serviceNameMultiLangText ?? '',
    serviceIcon: row.serviceIcon ?? '',
    serviceType: row.serviceType ?? undefined,
    tqeId: String(row.tqeId ?? ''),
    url: row.url ?? '',
  }))
}
