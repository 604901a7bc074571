import { growingPause } from '#common/growingPause'
import type { ApiDomains, AppDomains } from '#constant/records'
import { appConfig, applyAppDomains } from '#common/appConfig'
import { type Clock, systemClock } from '#common/clock'
import { deploymentSettings } from '#common/deployment'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { askShell, tellWindows } from '#common/shell'
import { storedValues } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { apiDomains, getDomainByTenantId, mergeApiDomains } from './domains'
import { earlierAddresses } from './earlierAddresses'
import { currentHooks } from './hooks'
import { http } from './http'
import { isError, isRefused, lastingRefusal } from './serviceError'
import { storedDomains } from './storedDomains'

interface MultiDataRequest {
  token?: string
  sign?: string
  memberId?: string
  tenantIdList: string[]
}

/** Where the data of these tenants lies. It rejects when the service does not answer. */
export const getMultiData = ({ token, sign, memberId, tenantIdList }: MultiDataRequest) =>
  http.post<ApiDomains>(
    '/sorrel-ec-base/multiData/mobile/getMultiData',
    { memberId, tenantIdList },
    { params: { accessToken: token, sign } },
  )

const retryAfter = 5000
const longestPause = 60_000

interface Surroundings {
  clock: Clock
  invoke: typeof askShell
  tellWindows: typeof tellWindows
}

/** Keeps the page, the shell and the other windows at one opinion of where the service is. */
export function createDomainUpdates({ clock, invoke, tellWindows }: Surroundings) {
  /** The shell lets pages call only the hosts that it knows of. */
  const tellShell = (domains: { apiDomains: ApiDomains } | { appDomains: AppDomains }) =>
    invoke('korvane.setContext', domains).catch(error =>
      logger.error({ message: '同步服务地址失败', extra: { error } }),
    )

  async function restoreAppDomains() {
    const { appDomains } = storedDomains()
    applyAppDomains(appDomains)
    if (!appDomains) return
    earlierAddresses.doubt(appConfig.dovHost)
    await tellShell({ appDomains })
  }

  async function askAppDomains(path: string): Promise<'taken' | 'refused' | 'failed'> {
    const found = await http.get<AppDomains>(path, { option: { notMultiple: true } }).catch(error => error)
    if (typeof found !== 'object' || found === null || isError(found))
      return isRefused(found) ? 'refused' : 'failed'
    applyAppDomains(found)
    earlierAddresses.trust(appConfig.dovHost)
    storedValues.appDomains(found)
    await tellShell({ appDomains: found })
    return 'taken'
  }

  /** The service may have moved: only it can say where to. */
  async function askOn(path: string) {
    const pause = growingPause(retryAfter, longestPause)
    do {
      await new Promise<void>(done => clock.after(pause.next(), done))
    } while ((await askAppDomains(path)) === 'failed')
  }

  async function publish(record: ApiDomains) {
    mergeApiDomains(record)
    storedValues.apiDomains(apiDomains)
    try {
      await Promise.all([
        invoke('korvane.setContext', { apiDomains }),
        tellWindows('dataSync.apiDomains', apiDomains),
      ])
    } catch (error) {
      logger.error({ message: '同步服务域名失败', extra: { error } })
    }
  }

  const search = newestRequest(() => vuexBridge.getLogonUser()?.member_id)

  /** Asks until the service answers or refuses, another search begins or the user leaves. */
  async function findDataCentres() {
    const isWanted = search.begin()
    const pause = growingPause(retryAfter, longestPause)
    const isOver = lastingRefusal()
    const user = vuexBridge.getLogonUser()
    while (user && isWanted()) {
      try {
        const record = await getMultiData({
          token: user.token,
          sign: user.sign,
          memberId: user.member_id,
          tenantIdList: vuexBridge.getTenantIds(),
        })
        if (!isError(record) && isWanted()) await publish(record)
        return
      } catch (error) {
        if (isOver(error)) return
        await new Promise<void>(done => clock.after(pause.next(), done))
      }
    }
  }

  return {
    /** Takes the routing of an earlier run, before anything is asked of the service. */
    async restoreApiDomains() {
      mergeApiDomains()
      await tellShell({ apiDomains })
    },

    /**
     * Takes the routing that a sign-in or switch brings and then, unless that is skipped, looks for the data
     * centres of all the user's tenants.
     */
    async updateHttpDomains(record?: ApiDomains, skipMultiData = false) {
      if (!record) {
        logger.error({ message: 'mdc error' })
        return false
      }
      await publish(record)
      if (!skipMultiData) void findDataCentres()
      return true
    },

    /** The user's spaces, which come after the sign-in, name tenants that were not asked for then. */
    async findNewDataCentres() {
      if (!vuexBridge.getTenantIds().every(getDomainByTenantId)) await findDataCentres()
    },

    /** Asks the service for the hosts of this client; those of an earlier run stand in for an answer. */
    async updateAppDomains() {
      const path = deploymentSettings.appDomainsPath
      if (!path) return restoreAppDomains()
      const answer = await askAppDomains(path)
      if (answer === 'taken') return
      currentHooks()?.toast(lang('获取域名失败!'))
      await restoreAppDomains()
      if (answer === 'failed') void askOn(path)
    },
  }
}

export const { restoreApiDomains, updateHttpDomains, findNewDataCentres, updateAppDomains } =
  createDomainUpdates({
    clock: systemClock,
    invoke: askShell,
    tellWindows,
  })
