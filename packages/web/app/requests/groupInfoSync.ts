import { logger } from '#common/logger'
import { storedValues } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { type ServiceError, isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { showGroupInfo } from './groupInfo'

const pageSize = 200

/** The labels by which groups are listed. They are loaded again when the service counts a higher version. */
async function getGroupLabels(version: number): Promise<true | ServiceError> {
  const result = await serviceApi.contacts.getGroupLabels()
  if (isError(result)) {
    logger.warn({ message: '获取群标签与分组映射关系失败', extra: { result } })
    return result
  }
  const labels = JSON.stringify(result?.groupLabelInfoList ?? [])
  await DBManager.manager.saveCache({ keyword: 'group_labels', value: labels })
  await DBManager.manager.saveCache({ keyword: 'group_info_version', value: String(version) })
  await KWIMCache.getDigestManager().updateGroupLabel()
  return true
}

/**
 * Brings kinds, labels and spaces of the groups up to date, from the last change that is known here. Says whether nothing
 * is missing, or what the service has said instead.
 */
export async function getGroupInfoList(): Promise<boolean | ServiceError> {
  const memberId = vuexBridge.getLogonUser()?.member_id ?? ''
  const storedVersion = Number(await DBManager.manager.readCache({ keyword: 'group_info_version' })) || 0
  const times = storedValues.groupInfoUpdateTime() ?? {}
  // a new database knows nothing, whatever was loaded into the last one
  const pubts = (storedVersion && times[memberId]) || 0
  let newest: number | undefined
  let version = 0
  for (let pageNum = 1; ; pageNum++) {
    const reply = await serviceApi.contacts.getInfoList({ pageNum, pageSize, pubts })
    // what is missing comes with the next attempt
    if (isError(reply)) return reply
    if (!reply?.groupInfoList) return false
    const groups = reply.groupInfoList
    version = reply.version ?? version
    if (!groups.length) break
    // the others come out of the database, with this in it
    showGroupInfo(groups.filter(({ imGroupId }) => KWIMCache.getGroupManager().get(imGroupId)))
    if (!(await DBManager.groupDBManager.updateGroupCate(groups))) return false
    newest = groups.at(-1)?.businessts
  }
  if (newest) storedValues.groupInfoUpdateTime({ ...times, [memberId]: newest })
  return version <= storedVersion || getGroupLabels(version)
}
