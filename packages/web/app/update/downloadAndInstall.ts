/*
 * Brings the user to a newer client by the way the platform allows: the store page on ohos, a
 * request to move the bundle on macOS when it runs from elsewhere, or else a check whose result
 * tellCheck puts into words.
 */
import { envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { productConstants } from '#common/product'
import { askShell } from '#common/shell'
import { cleanCacheConfirm, useUpdaterStore } from '#web/base'
import { tellCheck } from './tellCheck'
import { checkUpgradeVersion } from './upgrade'

const openOutside = (url: string) => void pageActions.openLink({ url, use: 'systemBrowser' })

/** A bundle that runs from the disk image cannot be replaced. */
function askToMoveBundle() {
  cleanCacheConfirm({
    title: lang('提示'),
    message: lang('请从应用程序中打开Korvane再升级,或重新下载安装并拖动到应用程序'),
    cancelBtnText: lang('关闭'),
    saveBtnText: lang('下载安装'),
    success: () => openOutside(`${useUpdaterStore().canary.autoUpdateURL}/package/mac/zeq.dmg`),
  })
}

/** The user wants the release that the icon shows. */
export async function downloadAndInstall() {
  if (envFlags.ohos) {
    useUpdaterStore().setUpgradeInfo({ showRocketCarrier: false })
    return openOutside(`${deploymentSettings.appStoreHost}${productConstants.harmonyId}`)
  }
  // The shell is asked for the path on macOS alone. A bundle at /Volumes/X/X.app gets the dialog,
  // and no check is made.
  if (envFlags.macos && !(await askShell('app-getAppPath')).startsWith('/Applications')) {
    return askToMoveBundle()
  }
  tellCheck(await checkUpgradeVersion('OnTopChecking'))
}
