/*
 * Applies the release that lies ready, after the service was asked once more for a newer one. Both
 * exported functions go on only when recheckBeforeApplyCachedUpdate answers true; quitAndInstall
 * then branches by the upgrade type, and any failure on its way closes the overlay and is told to
 * the user. The shared installConfirming keeps two rechecks from overlapping.
 */
import { UpgradeType, refusals } from '#constant/upgrade'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { bridge } from '#common/shell'
import { loadingControl, useUpdaterStore } from '#web/base'
import { CachedUpdate } from './decision'
import { askToInstall, refusalIn, tellOutcome } from './outcome'
import { usePackageInstall } from './packageUpdate'
import { applyUpgradeInfo, confirmCachedInstall, tryForcedAgain } from './upgrade'

let installConfirming = false

/** Whether what lies ready is still to be installed. If not, the newer release is on its way. */
async function recheckBeforeApplyCachedUpdate() {
  if (installConfirming) return false
  installConfirming = true
  try {
    const { action, updateInfo } = await confirmCachedInstall()
    // A wanted redownload without its release ends as false, like every action but Install.
    if (action !== CachedUpdate.Redownload || !updateInfo) return action === CachedUpdate.Install
    await applyUpgradeInfo(updateInfo, 'OnInstallRecheck')
    return false
  } finally {
    installConfirming = false
  }
}

const wait = (loadingText: string, width: string) =>
  loadingControl.show({ propsData: { loadingText, width, isLasting: true } })

/** The overlay comes first: the service may take its time to answer. */
export async function quitAndInstall() {
  // Tested before the overlay is shown: otherwise a second press would get false from the recheck
  // and close the overlay that the first one still needs.
  if (installConfirming) return
  const { info, setUpgradeInfo } = useUpdaterStore()
  const { type } = info
  setUpgradeInfo({ trouble: '' })
  if (type === UpgradeType.Package) wait(lang('正在应用更新,请稍候...'), '160px')
  else wait(lang('正在加载资源,稍后重启...'), '140px')
  try {
    if (!(await recheckBeforeApplyCachedUpdate())) return loadingControl.close()
    if (type === UpgradeType.Full) return bridge()?.updater.sendRendererMessage({ type: 'quitAndInstall' })
    if (type === UpgradeType.Incremental) return bridge()?.updater.startIncUpgrade()
    const left = await usePackageInstall()
    // Nothing left means that the package was handed over, so the overlay stays up.
    if (!left) return
    loadingControl.close()
    askToInstall(left.path, left.isChecked)
  } catch (error) {
    loadingControl.close()
    tellOutcome(lang(refusalIn(error) ?? refusals.damaged))
    logger.error({ message: '安装更新包失败', extra: { error } })
    tryForcedAgain()
  }
}

export async function nextIncUpgrade() {
  if (await recheckBeforeApplyCachedUpdate()) bridge()?.updater.nextIncUpgrade()
}
