import { $eventbus } from '#common/eventbus'
import { assistantIdOf } from '#common/ids'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { type ServiceError, isError, serviceApi } from '#http'
import { getDigitalInfoList } from '#http/callbacks/index'
import type { DigitalUser } from '#http/contactRecords'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { useUserStore } from '#web/base'
import { createTenantCheck } from './tenantCheck'

interface Options {
  /** Asks also when the same was asked just now. */
  force?: boolean
}

const currentTenant = () => useUserStore().userInfo.tenant_id ?? ''

/** Settings and space change at once, and each wants the list. */
const pause = 1500

/** Whether a request for the tenant is one too many; if not, it counts as sent. */
function throttle() {
  let last = { tenantId: '', at: 0 }
  return (tenantId: string, force: boolean) => {
    const now = Date.now()
    if (!force && tenantId === last.tenantId && Math.abs(now - last.at) < pause) return true
    last = { tenantId, at: now }
    return false
  }
}

const isSecretaryRepeat = throttle()
const isRobotRepeat = throttle()

function forgetSecretaries(tenantId: string) {
  logger.info({ message: '当前租户没有超级入口权限，当前租户Sekretta列表将清空' })
  const digests = KWIMCache.getDigestManager()
  digests.updateSecretaryList([])
  digests.updateCommonSecretaryList([])
  $eventbus.$emit('updateRecentUse')
  void DBManager.digital.deleteTenantDigitals({ tenantId })
}

async function storeSecretaries(data: DigitalUser[], tenantId: string) {
  try {
    await DBManager.digital.deleteTenantDigitals({ tenantId })
    await DBManager.digital.insertOrUpdateDigitals({ data, tenantId })
  } catch (err) {
    logger.error({ message: '数据库更新Sekretta失败', extra: { err, params: { tenantId } } })
  }
}

/** Those of the last time, until the service has told: their conversations come into the list with the others. */
export async function showStoredSecretaries(): Promise<void> {
  const tenantId = currentTenant()
  const stored = (await DBManager.digital.getTenantPermissDigitals({ tenantId })) ?? []
  const digests = KWIMCache.getDigestManager()
  if (tenantId !== currentTenant() || digests.secretaryList.length) return
  digests.updateSecretaryList(stored.flatMap(({ staffId }) => (staffId ? assistantIdOf(staffId) : [])))
}

/** Loads the tenant's secretaries. Nothing when the request was left out or its answer is of no use. */
export async function refreshSecretaryList({ force = false }: Options = {}): Promise<
  DigitalUser[] | ServiceError | undefined
> {
  const tenantId = currentTenant()
  if (!useUserStore().userSetting.superEntrance) {
    forgetSecretaries(tenantId)
    return []
  }
  if (isSecretaryRepeat(tenantId, force)) {
    logger.info({ message: '当前租户Sekretta列表请求频率过快，跳过本次请求', extra: { tenantId } })
    return undefined
  }
  const agents = await serviceApi.contacts.getAgents()
  const digests = KWIMCache.getDigestManager()
  const before = digests.commonSecretaryList
  const common = await serviceApi.pile.getCommonDigital({ tenantId })
  if (tenantId !== currentTenant()) return undefined
  // the user may have taken one out meanwhile
  const isNewest = digests.commonSecretaryList === before
  if (!isError(common) && isNewest) digests.updateCommonSecretaryList(common?.digitalList ?? [])
  if (isError(agents)) return agents
  if (!Array.isArray(agents)) return undefined

  const allowed = agents.filter(({ isPermission }) => isPermission)
  digests.updateSecretaryList(allowed.map(({ staffId }) => assistantIdOf(staffId)))
  KWIMCache.getPubAccountManager().updatePubAccounts(agents)
  $eventbus.$emit('updateRecentUse')
  void storeSecretaries(agents, tenantId)
  return agents
}

/** Loads the user's robots; nothing when the request was left out or its answer is of no use. */
export async function refreshRobotList({ force = false }: Options = {}) {
  const tenantId = currentTenant()
  if (isRobotRepeat(tenantId, force)) {
    logger.info({ message: '当前租户机器人列表请求频率过快，跳过本次请求', extra: { tenantId } })
    return undefined
  }
  const reply = await serviceApi.claw.getClientRobotList({ pageNum: 1, pageSize: 200 })
  if (isError(reply)) return reply
  if (!reply || tenantId !== currentTenant()) return undefined
  const robots = reply.dataList ?? []
  KWIMCache.getDigestManager().updateRobotList(robots)
  KWIMCache.getPubAccountManager().updateClawPubAccounts(robots)
  return reply
}

const secretaryCheck = createTenantCheck('刷新秘书列表', refreshSecretaryList)
const robotCheck = createTenantCheck('刷新机器人列表', () => refreshRobotList({ force: true }))

/** Looks for new secretaries now, and from then on at intervals. */
export const tryToGetSecretaryList = (_reason: number): Promise<void> => secretaryCheck.check()

/** The same for robots. */
export function tryToGetRobotList(type: number): Promise<void> {
  logger.info({ message: '重新获取机器人列表', extra: { type } })
  return robotCheck.check()
}

export function stopTenantChecks() {
  secretaryCheck.stop()
  robotCheck.stop()
}

const loadingAssistants = newestRequest(currentTenant)

/** The assistants that every member of the tenant sees among the contacts. */
export async function loadTenantAiAssistants(): Promise<void> {
  const { tenant_id: tenantId, sign, token } = useUserStore().userInfo
  const rosters = KWIMCache.getRosterManager()
  const isWanted = loadingAssistants.begin()
  const reply = await getDigitalInfoList({ tenantId, sign, token })
  if (!isWanted()) return
  if (isError(reply)) {
    logger.error({ message: '获取租户数智助手失败', extra: { message: reply.message } })
    rosters.updateTenantAiAssists()
  } else if (reply?.superDigitalList) rosters.updateTenantAiAssists(reply.superDigitalList)
}
