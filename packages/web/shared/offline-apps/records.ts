import { appConfig } from '#common/appConfig'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { getDomainByTenantId } from '#http'

/** The newest package of a resource, as the resource service describes it. */
export interface NewestPackage {
  /** Of this version. */
  id: string
  resourceid: string
  version: string
  /** Where the copy lies below the folder of the tenant group. */
  zipPath: string
  zipdetailurl: string
  /** Packages that it needs. */
  resourceList?: NewestPackage[]
  /** Target version → what leads there from one earlier version. */
  incrementalVersion?: Record<string, { preVersion: string; url: string }>[]
}

/** An installed package. */
export interface OfflineManifestEntry {
  resourceid: string
  /** Data-centre address and tenant group for which it is installed. */
  domain: string
  tenantGroup: string
  versionId: string
  home: string
  filesCount: number
  /** Ids of the packages that it needs, with commas between them. */
  dependencies: string
  version: string
}

export interface OfflineTenantGroup {
  tenantGroup: string
  /** Its folder: a number as text. */
  dir: string
}

export const offlineAppLog = (...args: unknown[]) => logger.info({ message: '离线应用', extra: { args } })

/** The address of the user's data centre, by which copies are kept apart. */
export const dataCentre = () => getDomainByTenantId(vuexBridge.getTenantId()) || appConfig.dovHost
