import { appConfig, envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { getVersions } from '#common/environment'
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

const releaseHeader = (isNeeded: boolean) =>
  isNeeded ? { releaseToken: deploymentSettings.releaseToken } : undefined

export const updater = {
  checkUpdate() {
    const { version, buildVersion } = getVersions()
    const { category, clientType } = releaseLine()
    const hasOwnReleases = envFlags.privateStage || envFlags.global
    const end = hasOwnReleases ? 'ep/updates' : 'updates'
    return call.get<ReleaseCheck>(
      `${appConfig.kelpaHost}/rest/v1/pc-client/${category}/${version}/${end}`,
      { clientType, build: buildVersion, accessToken: vuexBridge.getLogonUser()?.token },
      { notMultiple: true, headers: releaseHeader(hasOwnReleases) },
    )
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
