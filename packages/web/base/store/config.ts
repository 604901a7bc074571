import { appConfig, envFlags } from '#common/appConfig'
import { getVersions } from '#common/environment'

const { windows: isWin, macos: isMac, linux: isLinux } = envFlags

/** The client's configuration with what it runs on. Addresses may change while the client runs, so they are not copied. */
export const config: typeof appConfig & {
  platform: { isWin: boolean; isMac: boolean; isLinux: boolean }
  env: string
} = Object.assign(Object.create(appConfig), {
  platform: { isWin, isMac, isLinux },
  env: getVersions().stage ?? 'production',
})
