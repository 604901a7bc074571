/*
 * Holds, for each kind of list the editor can open, how it is loaded, how it is saved and whom to
 * tell afterwards. The editor picks an entry of `scenes` by its scene type and needs no knowledge
 * of the requests behind it. The loaders bring the different replies into one shape, applications
 * with string codes plus categories, and turn a failure into `undefined`. `saved` is meant to run
 * only after `save` has succeeded.
 */
import type { EditedEntry } from '#common/actions/application'
import type { AppEditorScene } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { type ServiceError, isError, serviceApi } from '#http'
import {
  getAllApplications,
  getCommonServices,
  getTenantServices,
  orderCommonServices,
  saveTenantServices,
} from '#http/callbacks/applications'
import { useTenantStore } from '#web/base'
import type { ListedApp, ListedCategory } from '#web/shared/applications/appCache'
import { normalizeAppList, withAllCategory } from '#web/shared/applications/appList'
import { useAppLists } from '#web/shared/applications/appLists'

type Scene = (typeof AppEditorScene)[keyof typeof AppEditorScene]

/** What an editor begins with. */
export interface Loaded {
  apps: ListedApp[]
  categories: ListedCategory[]
}

interface SceneWork {
  /** Nothing when the list cannot be had. */
  load: () => Promise<Loaded | undefined>
  /** Takes the whole new list. */
  save: (order: { serviceCode: string }[]) => Promise<unknown>
  /** Tells the other screens. */
  saved: () => void
}

/**
 * Read anew for each request, so a token that changes while the editor is open is picked up.
 */
const token = () => vuexBridge.getLogonUser()?.token

/** The service's own list, fit for the cards. */
function listIn(reply: ListedApp[] | ServiceError) {
  if (isError(reply)) return undefined
  // Works on the reply itself, whose entries are then handed on as the list.
  normalizeAppList(reply)
  return reply
}

/** The categories that the centre shows; the local ones where it has not been opened. */
async function knownCategories() {
  const lists = useAppLists()
  // Only an empty store is filled, so categories already loaded are not replaced by stored ones.
  if (!lists.categories.length) await lists.showStored()
  return lists.categories
}

async function loadTenant(): Promise<Loaded | undefined> {
  // Both are needed: the tenant's list for the cards and all applications for the categories. If
  // either fails, the whole load fails.
  const [services, all] = await Promise.all([
    getTenantServices({ token: token() }),
    getAllApplications({ token: token(), auth: 0 }),
  ])
  const apps = listIn(services)
  if (isError(all)) logger.error({ message: '获取租户全部应用失败', extra: { error: all } })
  else logger.info({ message: '获取租户全部应用成功' })
  if (!apps || isError(all)) return undefined
  for (const { sub } of all) normalizeAppList(sub)
  return { apps, categories: withAllCategory(all) }
}

/** Entries for the cards. Those of the navigation call their name and picture differently. */
export function listOf(entries: EditedEntry[]): ListedApp[] {
  // A navigation entry `{ serviceCode: 7, name: '导航' }` becomes `{ serviceCode: '7', serviceName:
  // '导航' }`. The rest is spread after the two renamed fields, so an entry that already has its own
  // `serviceName` or `serviceIcon` keeps it.
  const apps = entries.map(({ serviceCode, name = '', icon, ...entry }) => ({
    serviceName: name,
    serviceIcon: icon,
    ...entry,
    serviceCode: String(serviceCode),
  }))
  normalizeAppList(apps)
  return apps
}

async function loadNavigation(): Promise<Loaded | undefined> {
  const reply = await serviceApi.navigation.getMenuItems()
  if (isError(reply) || !reply) return undefined
  // A reply without `personal` is an empty list to begin with, not a failure.
  return { apps: listOf(reply.personal ?? []), categories: await knownCategories() }
}

async function loadAccount(): Promise<Loaded | undefined> {
  const apps = listIn(await getCommonServices({ token: token() }))
  // An empty list is truthy and goes on to the cards; only a failed request ends here as
  // `undefined`.
  return apps && { apps, categories: await knownCategories() }
}

export const scenes: Record<Scene, SceneWork> = {
  accountSet: {
    load: loadAccount,
    save: array => orderCommonServices({ token: token(), array }),
    saved: () => void $eventbus.$emit('addAccountAppSucessRefreshData'),
  },
  tenantSet: {
    load: loadTenant,
    save: array => saveTenantServices({ token: token(), array }),
    // The first event makes the centre load its common list again, the second makes the zone ask
    // whether new applications wait.
    saved: () => void $eventbus.$emit('addTenantAppSucessRefreshCommonData').$emit('refreshRedPointStatus'),
  },
  navEdit: {
    load: loadNavigation,
    save: array => serviceApi.navigation.saveAppNavigation(array),
    saved: () => void useTenantStore().redirectNavRoute(),
  },
}
