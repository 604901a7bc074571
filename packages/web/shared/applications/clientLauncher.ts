import { ref } from 'vue'
import { type Clock, systemClock } from '#common/clock'
import { appConfig, envFlags } from '#common/appConfig'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { storage, storageKeys } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { Toast } from '#web/base'

const program = 'Vexlo'
const registryKey = 'hkcu\\software\\classes\\vexlo\\shell\\open\\command'
const mostAttempts = 5
const pause = 2000

/** Where the installer of each program lies, for all members on this computer. */
type Installers = Record<string, { location?: string }>

const installerPath = () => storage.get<Installers>(storageKeys.applications)?.[program]?.location

function keepInstallerPath(location?: string) {
  const known = storage.get<Installers>(storageKeys.applications)
  storage.set(storageKeys.applications, { ...known, [program]: { location } })
}

const exists = (path: string) => askShell('fs-exists', path).catch(() => false)

/** On Windows a link without its program asks the user where to look for one, so the registry is read first. */
async function isInstalled() {
  const found = await askShell('regedit-list', registryKey).catch(() => undefined)
  const command = Object.values(found ?? {})[0]?.values['']?.value
  if (!command) return false
  const path = String(command).replace(/^"+/, '')
  return exists(/^.*\.exe/i.exec(path)?.[0] ?? path)
}

/** Of the installer that is on its way: 0 to 1. One for all tiles, so that nobody fetches it twice. */
const downloaded = ref(0)
const isDownloading = ref(false)

async function fetchInstaller() {
  const { macUrl, winUrl } = appConfig.vexlo
  const separator = envFlags.windows ? '\\' : '/'
  const folder = vuexBridge.getLogonUserSettings().downloadLocation ?? ''
  isDownloading.value = true
  try {
    return await pageActions.fetchFile({
      url: envFlags.macos ? macUrl : winUrl,
      path: `${folder}${separator}${program}.${envFlags.macos ? 'dmg' : 'exe'}`,
      onProgress: percent => void (downloaded.value = percent),
    })
  } catch {
    Toast(lang('下载vexlo失败，请重试'))
    return undefined
  } finally {
    isDownloading.value = false
    downloaded.value = 0
  }
}

/** Starts the maker's client launcher, which is another program; one that is missing is installed first. */
export function createLauncher(clock: Clock = systemClock) {
  let attempts = 0
  let isLeft = false
  let cancel = () => {}

  const token = () => vuexBridge.getLogonUser()?.vlt_access_token

  async function launch() {
    const url = `vexlo://sso:${token()}`
    const answer = await askShell('shell-openExternal', { url }).catch(() => undefined)
    return answer?.ok === true
  }

  /** The user may still be installing it. */
  async function autoLaunch() {
    if (attempts >= mostAttempts || !token() || isLeft) return
    attempts++
    if (await launch()) return
    cancel()
    cancel = clock.after(pause, () => void autoLaunch())
  }

  async function install() {
    if (isDownloading.value) return
    const known = installerPath()
    const path = known && (await exists(known)) ? known : undefined
    if (!path) {
      keepInstallerPath()
      const fetched = await fetchInstaller()
      keepInstallerPath(fetched)
      if (!fetched) return
    }
    await askShell('shell-openItem', { fullPath: path ?? installerPath() ?? '' })
    await autoLaunch()
  }

  return {
    downloaded,
    isDownloading,
    async open() {
      cancel()
      attempts = 0
      if (!token()) return void Toast(lang('该应用暂时不支持RQ账号使用'))
      const isThere = !envFlags.windows || (await isInstalled())
      if (isThere && (await launch())) return
      await install().catch((error: unknown) => logger.error({ message: 'vexlo异常', extra: { err: error } }))
    },
    leave() {
      isLeft = true
      cancel()
    },
  }
}
