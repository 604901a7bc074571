import { onBeforeUnmount } from 'vue'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { type AppCategory, getAllApplications } from '#http/callbacks/applications'
import { AppCache } from '#web/base/applications/appCache'
import {
  normalizeAppList,
  readAppListFromDb,
  saveAppCategories,
  saveAppListToDb,
} from '#web/base/applications/appList'
import { admitted } from '../../session/sessionStore'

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

function fetchApplications() {
  const { token, qz_id: space } = vuexBridge.getLogonUser() ?? {}
  return getAllApplications({
    token,
    auth: 1,
    success(reply) {
      const categories = reply?.content?.domain
      if (!categories || vuexBridge.getLogonUser()?.qz_id !== space) return
      keepApplications(categories).catch((error: unknown) =>
        logger.error({ message: '保存全部应用数据失败', extra: { error } }),
      )
    },
    error(failure) {
      $eventbus.$emit('updateRecentUse')
      logger.error({ message: '获取全部应用数据失败', extra: { message: failure?.message } })
    },
  })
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
  $eventbus.$on('onSpaceChanged', load)
  onBeforeUnmount(() => {
    cancel()
    $eventbus.$off('onSpaceChanged', load)
  })
}
