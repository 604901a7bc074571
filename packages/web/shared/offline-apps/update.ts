import { textOf } from '#common/json'
import { askShell } from '#common/shell'
import { countFilesRecursive, checkCopy } from './copies'
import { below, files, offlineFolder, partsOf } from './folders'
import { readOfflineManifestEntries, saveOfflineManifestEntries } from './manifest'
import { fetchNewestResource } from './newest'
import { type NewestPackage, type OfflineManifestEntry, dataCentre, offlineAppLog } from './records'
import { getOfflineTenantGroup } from './tenantGroup'

interface Plan {
  entry: OfflineManifestEntry
  url: string
  /** The installed copy on which a smaller package builds. */
  base?: OfflineManifestEntry
}

interface Copy {
  local: OfflineManifestEntry
  isWhole: boolean
}

/** Ids of resources whose update waits or runs. */
const busy = new Set<string>()

/** The package that leads from the installed version to the newest one, when there is one. */
const stepFrom = (
  installed: OfflineManifestEntry | undefined,
  { incrementalVersion = [], version }: NewestPackage,
) =>
  incrementalVersion
    .map(steps => (Object.hasOwn(steps, version) ? steps[version] : undefined))
    .find(step => step?.url && step.preVersion === installed?.version)

function planOf(
  newest: NewestPackage,
  copies: readonly Copy[],
  place: Pick<OfflineManifestEntry, 'domain' | 'tenantGroup'>,
): Plan | undefined {
  const { resourceid, zipPath, version, resourceList = [], zipdetailurl } = newest
  const id = textOf(newest.id)
  const { local, isWhole = false } = copies.find(copy => copy.local.resourceid === resourceid) ?? {}
  if (isWhole && local?.versionId === id) return undefined
  const entry: OfflineManifestEntry = {
    ...place,
    resourceid,
    versionId: id,
    home: zipPath,
    dependencies: resourceList.map(needed => needed.resourceid).join(),
    version,
    filesCount: 0,
  }
  const step = isWhole ? stepFrom(local, newest) : undefined
  if (!step) return { entry, url: zipdetailurl }
  offlineAppLog(`使用${resourceid}增量更新资源包`, step)
  return { entry, url: step.url, base: local }
}

/** Leaves the new version beside the live copy; the next opening puts it in its place. */
async function install(group: string, { entry, url, base }: Plan): Promise<OfflineManifestEntry> {
  const { waiting, zip } = partsOf(group, entry)
  await files.remove(waiting)
  if (base) await files.copy(partsOf(group, base).live, waiting)
  offlineAppLog('准备下载资源', url.split('?', 1)[0])
  const order = {
    id: crypto.randomUUID(),
    url,
    headers: {},
    path: zip,
    resume: false,
    keep: false,
    replaces: true,
  }
  const { state } = await askShell('fs-download', order)
  if (state !== 'done') throw new Error(`下载失败: ${state}`)
  offlineAppLog('下载完成, 开始解压')
  await askShell('extract-zip', zip, waiting)
  offlineAppLog('解压完成')
  void files.remove(zip).then(
    () => offlineAppLog(`删除[${entry.resourceid}]zip包`),
    (error: unknown) => offlineAppLog('删除zip包失败', error),
  )
  return { ...entry, filesCount: (await countFilesRecursive(waiting)).count }
}

async function update(resourceId: string, known: NewestPackage | undefined) {
  offlineAppLog('检查离线包更新')
  const newest = known ?? (await fetchNewestResource(resourceId)).data
  if (!newest) return offlineAppLog('查询最新资源信息失败, 停止更新')
  const tenant = await getOfflineTenantGroup()
  if (!tenant) return offlineAppLog('未获取到租户组(groupCode), 停止更新')
  const { tenantGroup, dir } = tenant
  const domain = dataCentre()
  const group = below(await offlineFolder(), dir)
  const installed = await readOfflineManifestEntries(resourceId, domain, tenantGroup)
  const copies = await Promise.all(
    installed.map(async local => ({ local, isWhole: (await checkCopy(group, local)).fileIntegrity })),
  )
  const needed = newest.resourceList ?? []
  const isComplete = copies.length > needed.length && copies.every(({ isWhole }) => isWhole)
  if (isComplete && copies[0]?.local.versionId === textOf(newest.id)) {
    return offlineAppLog('主包没有更新, 跳过依赖包更新')
  }
  const plans = [newest, ...needed]
    .map(one => planOf(one, copies, { domain, tenantGroup }))
    .filter(plan => plan !== undefined)
  if (!plans.length) return offlineAppLog('没有资源包需要更新, 跳过')
  offlineAppLog(`更新资源包${plans.map(({ entry }) => entry.resourceid).join()}`)
  const outcomes = await Promise.allSettled(plans.map(plan => install(group, plan)))
  const failure = outcomes.find(outcome => outcome.status === 'rejected')
  if (failure) {
    offlineAppLog('更新失败', failure.reason)
    const removed = plans.map(({ entry }) => files.remove(partsOf(group, entry).waiting))
    await Promise.all(removed).catch((error: unknown) => offlineAppLog('资源清除失败', error))
    return
  }
  await saveOfflineManifestEntries(
    outcomes.flatMap(outcome => (outcome.status === 'fulfilled' ? outcome.value : [])),
  )
  offlineAppLog('manifest记录更新成功')
}

/** Fetches a newer version after a while; nobody waits for it. */
export function scheduleOfflineAppUpdate(
  resourceId: string,
  newest: NewestPackage | undefined,
  delay: number,
) {
  if (busy.has(resourceId)) {
    return offlineAppLog(`资源${resourceId}后台更新已在排队/执行中, 跳过重复触发`)
  }
  busy.add(resourceId)
  setTimeout(() => {
    update(resourceId, newest)
      .catch((error: unknown) => offlineAppLog('后台更新离线包失败', error))
      .finally(() => busy.delete(resourceId))
  }, delay)
}
