import { UpgradeState, isRefused, refusals } from '#constant/upgrade'
import { envFlags } from '#common/appConfig'
import { systemClock } from '#common/clock'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { useUpdaterStore } from '#web/base'
import { downloadByUrl } from '#web/files/transfer/byUrl'
import { type PackageDescription, getPackagePath } from './packagePlace'

/** So long the installer has to appear before the client goes. */
const quitPause = 500

/** The installer that was chosen last. */
let chosen: { path: string; type: PackageDescription['type'] } | undefined

const downloadFolder = async () =>
  vuexBridge.getLogonUserSettings().downloadLocation || askShell('app-getPath', { name: 'downloads' })

/** One that was downloaded earlier, unless it is no package of ours any more. */
async function isThere(path: string) {
  if (!(await askShell('fs-exists', path))) return false
  // the signature of a macOS bundle can be read when it is unpacked
  if (envFlags.macos || !isRefused(await askShell('update.packageOwner', { path }))) return true
  await askShell('fs-rm', [path])
  return false
}

const fetchPackage = (url: string, path: string) =>
  new Promise<void>((success, error) => {
    downloadByUrl(url, {
      data: { path },
      progress({ percent }) {
        logger.debug({ message: '正在下载安装包', extra: { percent: 100 * percent } })
        useUpdaterStore().setUpgradeProgress(100 * percent)
      },
      success: () => success(),
      error: ({ e }) => error(e),
    })
  })

export function resetUpgrade() {
  const store = useUpdaterStore()
  store.setUpgradeProgress(0)
  store.setUpgradeStatusForce(UpgradeState.None)
}

/** Into the user's download folder. Rejects with a text for the user. */
export async function downloadNewPackage(): Promise<void> {
  const store = useUpdaterStore()
  if (store.isInstallationReady) return
  let url = ''
  try {
    const found = await getPackagePath(store.canary)
    if (!found) throw new Error(lang('安装包下载失败'))
    url = found.url
    const path = `${await downloadFolder()}/${found.fileName}`
    chosen = { path, type: found.type }
    if (!(await isThere(path))) {
      await fetchPackage(url, path)
      logger.info({ message: '安装包下载完成', extra: { path } })
    }
    store.setUpgradeStatus(UpgradeState.Downloaded)
  } catch (error) {
    logger.warn({ message: '安装包下载失败，重置升级状态', extra: { url, error } })
    resetUpgrade()
    throw error instanceof Error && error.message ? error : new Error(lang('安装包下载失败'))
  }
}

async function swapBundle({ path, type }: NonNullable<typeof chosen>) {
  const reply =
    type === 'zip'
      ? await askShell('update.zipApply', { zipPath: path })
      : await askShell('update.dmgApply', { dmgPath: path })
  if (reply.success) return
  const message = `${type === 'zip' ? 'ZIP' : 'DMG'}升级失败`
  logger.error({ message, extra: { error: reply.error } })
  // the same package would fail the next time, too
  await askShell('fs-rm', [path])
  resetUpgrade()
  throw new Error(reply.error || message)
}

/**
 * Hands the downloaded package over to whatever installs it, and ends the client. Answers with one that is left: where
 * nobody can check whose it is, or no program opens it.
 */
export async function usePackageInstall(): Promise<{ path: string; isChecked: boolean } | undefined> {
  if (!chosen) throw new Error('no package was downloaded')
  if (envFlags.macos) {
    await swapBundle(chosen)
    return undefined
  }
  const { state } = await askShell('update.openPackage', { path: chosen.path })
  if (isRefused(state)) {
    resetUpgrade()
    throw new Error(refusals[state])
  }
  if (state !== 'opened') return { path: chosen.path, isChecked: state !== 'unchecked' }
  systemClock.after(quitPause, () => void askShell('app-quit'))
}
