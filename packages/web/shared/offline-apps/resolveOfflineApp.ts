import { fieldsOf, fromJson, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { tenantDataCenterUrl } from '#http'
import { withQuery } from '#http/address'
import { servicePages } from '../servicePages'
import { checkCopy } from './copies'
import { addressOfFile, below, files, offlineFolder, partsOf } from './folders'
import { listOf, readOfflineManifestEntries, removeOfflineManifestEntry } from './manifest'
import { fetchNewestResource } from './newest'
import { type OfflineManifestEntry, dataCentre, offlineAppLog } from './records'
import { getOfflineTenantGroup } from './tenantGroup'
import { scheduleOfflineAppUpdate } from './update'

export interface OfflineAppLocation {
  resourceId: string
  url: string
  type: 'online' | 'local'
}

const firstUpdate = 10_000
const nextUpdate = 3000
const newestWithin = 2000
/** A copy that is whole shows without a further word from the service after so long. */
const patience = 150

/** The member picker's page at the service. */
export const getSelectMemberPageUrl = () =>
  tenantDataCenterUrl('/sorrel-ec-base/zul-wh/zeq-bridge/select-member.html')

/** The calendar's page at the service. */
export const getSchedulePageUrl = (more: object = {}) =>
  withQuery(tenantDataCenterUrl(servicePages.schedule), {
    token: vuexBridge.getLogonUser()?.token,
    locale: vuexBridge.getLanguage().alias,
    timesp: Date.now(),
    ...more,
  })

const onlinePages: Record<string, () => string> = {
  'sorrel-ec-base-fe': getSelectMemberPageUrl,
  'sorrel-ec-schedule.schedule-fe': () => getSchedulePageUrl(),
}

/** Puts versions that were fetched meanwhile in the place of the live ones. */
async function takeWaiting(group: string, entries: readonly OfflineManifestEntry[]) {
  try {
    for (const entry of entries) {
      const { live, waiting, backup } = partsOf(group, entry)
      if (!(await files.exists(waiting))) continue
      await files.remove(backup)
      if (await files.exists(live)) await files.move(live, backup)
      offlineAppLog('重命名 ', waiting, live)
      await files.move(waiting, live)
      void files.remove(backup).then(
        () => offlineAppLog('删除备份目录 ', backup),
        (error: unknown) => offlineAppLog('清理备份目录失败', error),
      )
    }
  } catch (error) {
    offlineAppLog('应用更新失败', error)
  }
}

/** The service has withdrawn the resource. */
async function forget(group: string, entries: readonly OfflineManifestEntry[]) {
  offlineAppLog('资源已在服务端下线, 清理本地缓存并返回在线地址')
  for (const entry of entries) {
    const { resourceid, domain, tenantGroup } = entry
    await removeOfflineManifestEntry(resourceid, domain, tenantGroup).catch(() =>
      offlineAppLog('删除离线包manifest记录失败 ', resourceid),
    )
    const { top, waiting, backup, zip } = partsOf(group, entry)
    for (const path of [top, waiting, backup, zip]) {
      await files.remove(path).then(
        () => offlineAppLog('已删除本地资源 ', path),
        () => offlineAppLog('删除本地资源失败 ', resourceid, path),
      )
    }
  }
}

async function localAddress(group: string, entry: OfflineManifestEntry): Promise<string | undefined> {
  const { live } = partsOf(group, entry)
  const text = await files.read(`${live}/config.json`).catch(() => '')
  const config = fieldsOf(fromJson(text))
  if (!Object.keys(config).length) offlineAppLog('获取config.json失败, 按照单包加载')
  const [page = '', ownQuery] = (textOf(config.homepage) || 'index.html').split('?')
  if (!(await files.exists(below(live, page)))) return void offlineAppLog('入口文件不存在, 返回在线地址')
  const values = {
    debug: 'true',
    vudOfflinePkgPath: group,
    vudOfflineHost: dataCentre(),
    locale: vuexBridge.getLanguage().alias ?? '',
    token: textOf(vuexBridge.getLogonUser()?.token),
  }
  // The pages decode each value once more than the browser does.
  const query = new URLSearchParams(
    Object.entries(values).map(([name, value]) => [name, encodeURIComponent(value)]),
  )
  const more = [ownQuery, textOf(config.params).replace(/^\?/, '')].filter(Boolean)
  return `${addressOfFile(below(live, page))}?${[query.toString(), ...more].join('&')}`
}

async function findLocal(resourceId: string): Promise<string | undefined> {
  const tenant = await getOfflineTenantGroup()
  if (!tenant) return void offlineAppLog('未获取到租户组(groupCode), 返回在线地址')
  const group = below(await offlineFolder(), tenant.dir)
  const entries = await readOfflineManifestEntries(resourceId, dataCentre(), tenant.tenantGroup)
  const [main] = entries
  if (!main) {
    offlineAppLog('主包不存在, 延后触发后台下载, 返回在线地址')
    return void scheduleOfflineAppUpdate(resourceId, undefined, firstUpdate)
  }
  await takeWaiting(group, entries)

  const asked = fetchNewestResource(resourceId, newestWithin)
  const followed = asked.then(async ({ offline, data }) => {
    if (offline) await forget(group, entries)
    else scheduleOfflineAppUpdate(resourceId, data, nextUpdate)
    return offline
  })
  const late = new Promise<false>(done => setTimeout(done, patience, false))
  const [isWithdrawn, checks] = await Promise.all([
    Promise.race([followed, late]),
    Promise.all(entries.map(entry => checkCopy(group, entry))),
  ])
  if (isWithdrawn) return undefined
  if (listOf(main.dependencies).length !== entries.length - 1) {
    const found = entries.slice(1).map(({ resourceid }) => resourceid)
    return void offlineAppLog(`依赖包缺失, 返回在线地址 => 依赖${main.dependencies}: 实际${found.join()}`)
  }
  if (!checks.every(({ fileIntegrity, platform }) => fileIntegrity && platform)) {
    return void offlineAppLog('本地资源丢失或路径超长, 返回在线地址')
  }
  return localAddress(group, main)
}

/** Where a web front end of the service is loaded from: its copy on the disk when that is whole, else the service. */
export async function resolveOfflineApp(resourceId: string): Promise<OfflineAppLocation> {
  const url = await findLocal(resourceId).catch(
    (error: unknown) => void offlineAppLog('获取本地资源异常', error),
  )
  if (!url) {
    const online = Object.hasOwn(onlinePages, resourceId) ? onlinePages[resourceId]!() : ''
    return { resourceId, url: online, type: 'online' }
  }
  offlineAppLog('本地资源正常, 返回本地地址', resourceId, 'local')
  return { resourceId, url, type: 'local' }
}
