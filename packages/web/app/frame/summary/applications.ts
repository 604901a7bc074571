import { onBeforeUnmount } from 'vue'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { vuexBridge } from '#common/vuexBridge'
import { isError } from '#http'
import { type AppCategory, getAllApplications } from '#http/callbacks/applications'
import { AppCache } from '#web/shared/applications/appCache'
import {
  normalizeAppList,
  readAppListFromDb,
  saveAppCategories,
  saveAppListToDb,
} from '#web/shared/applications/appList'
import { admitted } from '#web/base/store/session'
import { useBusEvents } from '#web/base'

async function keepApplications(categories: AppCategory[]) {
  const { member_id: currentUserId = '', qz_id: currentQzId = '' } = vuexBridge.getLogonUser() ?? {}
  const apps = categories.flatMap(({ id, sub = [] }) =>
    sub.map(app => ({ ...app, categoryId: id, userId: currentUserId, qzId: currentQzId })),
  )
  AppCache.clearCache()
  normalizeAppList(apps)
  $eventbus.$emit('updateRecentUse')
  logger.info({ message: '获取全部应用数据成功' })
  await saveAppCategories({ list: categories, currentQzId, currentUserId })
  await saveAppListToDb(apps)
}

/** What the service said the last time, until it has answered. */
async function showStoredApplications() {
  normalizeAppList(await readAppListFromDb())
  $eventbus.$emit('updateRecentUse')
}

const fetching = newestRequest(() => vuexBridge.getLogonUser()?.qz_id)

async function fetchApplications() {
  const isWanted = fetching.begin()
  const reply = await getAllApplications({ token: vuexBridge.getLogonUser()?.token, auth: 1 })
  if (isError(reply)) {
    $eventbus.$emit('updateRecentUse')
    return logger.error({ message: '获取全部应用数据失败', extra: { message: reply.message } })
  }
  const categories = reply?.content?.domain
  if (!categories || !isWanted()) return
  keepApplications(categories).catch((error: unknown) =>
    logger.error({ message: '保存全部应用数据失败', extra: { error } }),
  )
}

async function loadApplications() {
  await showStoredApplications()
  await admitted()
  await fetchApplications()
}

/** Keeps the applications of the user's tenant, for whoever looks one up: in memory and in the local database. */
export function useApplications() {
  const load = () => void loadApplications()
  const cancel = whenIdle(load)
  useBusEvents({ onSpaceChanged: load })
  onBeforeUnmount(cancel)
}
