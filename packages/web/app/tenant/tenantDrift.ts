import { logger } from '#common/logger'
import { bridge } from '#common/shell'
import { storage, storageKeyStarts } from '#common/storage'
import { isError, serviceApi } from '#http'
import { updateHttpDomains } from '#http/domainUpdates'
import { KWIMChat } from '#im/client'
import { DBManager } from '#im/database'

/** How far to-dos and notices have been fetched. */
const progressKeys = [
  'todoTs',
  'notifyTs',
  'alarmTs',
  'todoListNextTs',
  'notify_app_UpdateTs',
  'notify_alarm_UpdateTs',
]

/** To-dos and notices are fetched again from the beginning. */
function clearDatabase() {
  void DBManager.manager.clearTable({ tableName: 'todoMessage' })
  void DBManager.manager.clearTable({ tableName: 'notifyMessage' })
  void DBManager.manager.deleteCache(progressKeys)
}

function clearEmotions() {
  for (const start of [storageKeyStarts.expressions, storageKeyStarts.expressionTabs]) {
    storage.remove(start + KWIMChat.getAppkey())
  }
}

/** Where the shell believes the service to be, with other addresses for these tenants. */
async function checkTenantDrift(urls: Record<string, string>) {
  const { domain, multidata } = (await bridge()?.context.getApiDomains()) ?? {}
  const multidataUrl = { ...multidata?.multidataUrl, ...urls }
  await updateHttpDomains({ domain, multidata: { ...multidata, multidataUrl } }, true)
  clearDatabase()
  clearEmotions()
}

/** The tenant's data may have moved to another data centre: then the client follows. */
export async function cleanIfDomainChanged(): Promise<void> {
  const reply = await serviceApi.todoCenter.getTenantSetting()
  const urls = isError(reply) ? undefined : reply?.driftTenantsUrls
  if (!urls || !Object.keys(urls).length) return
  logger.info({ message: '租户数据中心已迁移', extra: { tenantIds: Object.keys(urls) } })
  await checkTenantDrift(urls)
}
