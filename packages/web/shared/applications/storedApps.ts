import { fromJson, recordsOf, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import type { AppCategory } from '#http/callbacks/applications'
import { DBManager, type StoredApp as AppRow } from '#im/database'
import type { ListedApp, ListedCategory } from './appCache'

/** An application with what only the local table knows of it. */
export interface KeptApp extends ListedApp {
  /** Left out, the table's own mark stays. */
  isCommon?: 0 | 1
  categoryId?: string
  /** Common applications stand in its order. */
  localTimestamp?: number | string
}

const ids = () => {
  const { qz_id = '', member_id = '' } = vuexBridge.getLogonUser() ?? {}
  return { currentQzId: String(qz_id), currentUserId: member_id }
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

/** Category id → its applications in their order: the table has one row for each, whatever lists it. */
const placesKey = () => `appplaces_${ids().currentQzId}_${ids().currentUserId}`

const savePlaces = (list: ListedCategory[]) =>
  DBManager.manager.saveCache({
    keyword: placesKey(),
    value: JSON.stringify(
      Object.fromEntries(list.map(({ id, sub = [] }) => [id, sub.map(({ serviceCode }) => serviceCode)])),
    ),
  })

const queryOwn = (conditions: Record<string, number | string> = {}) =>
  DBManager.application.queryApps({
    conditions: { vltUserId: vuexBridge.getLogonUser()?.vlt_user_id, ...conditions },
  })

/**
 * Replaces the stored applications of the user's tenant. Which of them are common ones, and in which order, the table
 * knows where the list does not say.
 */
export async function saveAppListToDb(apps: KeptApp[]): Promise<void> {
  const { currentQzId } = ids()
  if (apps.some(({ isCommon }) => isCommon === undefined)) {
    const common = await queryOwn({ isCommon: 1 })
    // another space by now has rows of its own to lose
    if (!common || ids().currentQzId !== currentQzId) return
    for (const { serviceCode, localTimestamp } of common) {
      const app = apps.find(one => one.serviceCode === serviceCode && one.isCommon === undefined)
      if (app) Object.assign(app, { isCommon: 1, localTimestamp })
    }
  }
  // both leave in one turn, so that nobody reads or switches between them
  await Promise.all([DBManager.application.deleteAllApps(), DBManager.application.insertApps(apps)])
}

/** Writes the name and the mark of one application; one that becomes common goes to the end of the common ones. */
export function updateLocalApp({
  serviceCode,
  isCommon = 0,
  name,
}: Pick<KeptApp, 'serviceCode' | 'isCommon' | 'name'>) {
  const change = { serviceCode, isCommon, serviceName: name, localTimestamp: Date.now() }
  void DBManager.application.updateAppProps([change])
}

/** Keeps what the service has sent for the next start. Without the common list, the marks of the last one stay. */
export async function keepAppLists(categories: ListedCategory[], common?: ListedApp[]) {
  const orders = new Map(common?.map(({ serviceCode }, index) => [serviceCode, index]))
  const start = Date.now() - orders.size
  const rows = new Map<string, KeptApp>()
  const lists = [...categories, { id: '', sub: common }]
  for (const { id: categoryId, sub = [] } of lists) {
    for (const app of sub) {
      if (rows.has(app.serviceCode)) continue
      const order = orders.get(app.serviceCode)
      const mark = common && {
        isCommon: order === undefined ? (0 as const) : (1 as const),
        localTimestamp: start + (order ?? 0),
      }
      rows.set(app.serviceCode, { ...app, categoryId, serviceName: app.name || app.serviceName, ...mark })
    }
  }
  await Promise.all([
    saveAppCategories({ list: categories, ...ids() }),
    savePlaces(categories),
    saveAppListToDb([...rows.values()]),
  ])
}

const appOf = (row: AppRow): ListedApp => ({
  serviceCode: row.serviceCode ?? '',
  serviceName: row.serviceName ?? '',
  serviceNameMultiLangText: row.serviceNameMultiLangText ?? '',
  serviceIcon: row.serviceIcon ?? '',
  serviceType: row.serviceType ?? undefined,
  tqeId: textOf(row.tqeId) || undefined,
  url: row.url ?? '',
})

/** What the service sent the last time; nothing when it cannot be read. */
export async function readAppLists() {
  const { currentQzId, currentUserId } = ids()
  const { readCache } = DBManager.manager
  const [rows, stored, storedPlaces] = await Promise.all([
    queryOwn(),
    readCache({ keyword: `appcategory_${currentQzId}_${currentUserId}` }),
    readCache({ keyword: placesKey() }),
  ])
  if (!rows) return undefined
  const places = (fromJson(storedPlaces ?? '') ?? {}) as Record<string, string[]>
  const known = new Map(rows.map(row => [row.serviceCode, row]))
  const categories = recordsOf(fromJson(stored ?? '')).map((category): ListedCategory => {
    const id = textOf(category.id)
    const listed = places[id]?.flatMap(code => known.get(code) ?? [])
    return {
      id,
      name: textOf(category.name),
      code: textOf(category.code),
      type: textOf(category.type),
      sub: (listed ?? rows.filter(({ categoryId }) => categoryId === id)).map(appOf),
    }
  })
  return { categories, common: rows.filter(({ isCommon }) => isCommon).map(appOf) }
}

/** The user's applications with the keyword in their names, also without a service. */
export const findStoredApps = async (keyword: string) =>
  ((await queryOwn({ serviceName: `%${keyword}%` })) ?? []).map(row => ({
    ...appOf(row),
    name: row.serviceName ?? '',
  }))
