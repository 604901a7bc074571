import { appConfig, envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { getVersions, pageArchitecture } from '#common/environment'
import { productConstants } from '#common/product'
import { vuexBridge } from '#common/vuexBridge'
import { call } from './call'

/** What the service says of the newest release. */
export interface ReleaseCheck {
  update?: boolean
  /** 0 must be installed. */
  updateType?: number | string
  version?: string
  build?: number | string
  autoUpdateURL?: string
  /** Stands in for `autoUpdateURL`. */
  zipUrl?: string
  matchFilter?: string
  packageUrl?: string
  packageInfoYml?: string
  releaseNote?: string
  packageSize?: number
  zipSize?: number
}

/** Each system has its releases: the names by which the service knows them. */
function releaseLine() {
  const { macos, linux, ohos } = envFlags
  const category: string = appConfig.versionCategory
  if (linux && category === 'pc_mirrel') return { category: `${category}_linux`, clientType: 'win32' }
  if (ohos) return { category: `${category}_harmony`, clientType: 'win32' }
  return { category, clientType: macos ? 'mac' : 'win32' }
}

/** Where the newest release is asked for. A client that was made for one company has a line of its own there. */
function newestRelease() {
  const { version, buildVersion: build } = getVersions()
  const { privateStage, global, macos, windows } = envFlags
  const appId: string = productConstants.appId
  if (appId) {
    const linux = pageArchitecture() === 'arm64' ? 'linuxArm' : 'linuxX86'
    const deviceType = macos ? 'mac' : windows ? 'win' : linux
    const line = '/ombra-craftel-mobile/rest/v1/drumlet/package/ent/release/pc'
    return {
      address: `${appConfig.dovHost}${line}/${appId}/${version}/${deviceType}/updates`,
      query: { deviceType, build },
    }
  }
  const { category, clientType } = releaseLine()
  const end = privateStage || global ? 'ep/updates' : 'updates'
  return {
    address: `${appConfig.kelpaHost}/rest/v1/pc-client/${category}/${version}/${end}`,
    query: { clientType, build, accessToken: vuexBridge.getLogonUser()?.token },
  }
}

const releaseHeader = (isNeeded: boolean) =>
  isNeeded ? { releaseToken: deploymentSettings.releaseToken } : undefined

export const updater = {
  checkUpdate() {
    const { address, query } = newestRelease()
    const headers = releaseHeader(envFlags.privateStage || envFlags.global)
    return call.get<ReleaseCheck>(address, query, { notMultiple: true, headers })
  },

  checkHotFix: ({
    category,
    version,
    build,
    accessToken,
  }: {
    category: string
    version: string
    build: string | number
    accessToken?: string
  }) =>
    call.get(
      `${appConfig.kelpaHost}/rest/v1/pc-client/hotfix/${category}/${version}/${
        envFlags.privateStage ? 'ep/updates' : 'updates'
      }`,
      { build, accessToken },
      { notMultiple: true, headers: releaseHeader(envFlags.privateStage) },
    ),

  /** Names every file of a release. */
  getRemoteManifest: ({
    platform,
    version,
    build,
  }: {
    platform: string
    version: string
    build: string | number
  }) => call.get(`${appConfig.updateBaseUrl}/${version}/${build}/${platform}/manifest.json?${Date.now()}`),
}
