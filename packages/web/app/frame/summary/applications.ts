import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { type AppCategory, getAllApplications } from '#http/callbacks/applications'
import { AppCache } from '#web/base/applications/appCache'
import { normalizeAppList, saveAppCategories, saveAppListToDb } from '#web/base/applications/appList'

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

/** Fetches the applications of the user's tenant, for whoever looks one up: in memory and in the local database. */
export function loadApplications() {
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
