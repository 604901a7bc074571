/*
 * Asks the service for the icons of the applications known to the database, hands them to the
 * template manager, then refreshes each cached notice and reports it as changed. The icons are
 * also saved as JSON under "app_icons".
 */
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { serviceIconsIn } from '#http/todoCenter'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'

/** Gives notifications the pictures of the applications that sent them, now and at the next start. */
export async function getAppIcons(): Promise<void> {
  const asked = (await DBManager.notify.getAppInfo()).map(({ serviceCode, tenantId }) => ({
    serviceCode,
    tenantId,
  }))
  if (!asked.length) return
  const reply = await serviceApi.todoCenter.getAppIcons(asked)
  if (isError(reply) || !reply.result) {
    return logger.error({ message: '查询应用图标失败', extra: { res: reply, params: asked } })
  }
  const icons = serviceIconsIn(reply.result)
  for (const icon of icons) KWIMCache.getMsgTplManager().updateIcons(icon)
  for (const notice of KWIMCache.getNotifyManager().getAll()) {
    notice.notify?.getIconFont()
    KWIMCache.changed(notice)
  }
  // Reached after a usable answer; a failed query returns earlier and leaves the saved icons as
  // they were.
  await DBManager.manager.saveCache({ keyword: 'app_icons', value: JSON.stringify(icons) })
}
