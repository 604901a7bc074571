/*
 * Chooses between an incremental and a full upgrade. checkUpgradeManifest fetches the manifest of
 * the store's release and remembers it; incrementUpdate passes the remembered one to the shell, so
 * the check has to run first. Whatever is in doubt leads to the full package.
 */
import { compareVersions } from '#constant/releaseVersion'
import { UpgradeType } from '#constant/upgrade'
import { getProcessEnv, getVersion, pagePlatform } from '#common/environment'
import { logger } from '#common/logger'
import { askShell, bridge } from '#common/shell'
import { isError, serviceApi } from '#http'
import { useUpdaterStore } from '#web/base'

/** What the last manifest said; the file updater works by it. */
let lastManifest: unknown

async function canWrite(folder: string) {
  const file = `${folder}/write-test-${Date.now()}.tmp`
  try {
    await askShell('fs-writeFile', file, 'test')
    // A file that can be written but not removed makes the folder count as unfit, too.
    await askShell('fs-rm', [file])
    return true
  } catch (error) {
    logger.info({ message: '安装目录不支持全量升级', extra: { folder, error } })
    return false
  }
}

/** Whether the changed files are enough, or the whole package is needed. */
export async function checkUpgradeManifest() {
  const { version = '', build = '' } = useUpdaterStore().canary
  const manifest = await serviceApi.updater.getRemoteManifest({ platform: pagePlatform(), version, build })
  lastManifest = manifest
  if (isError(manifest)) return UpgradeType.Full
  const { supportRange } = (manifest ?? {}) as { supportRange?: string }
  // Negated instead of written as "less than", so that a comparison yielding NaN would also lead
  // to Full.
  if (!supportRange || !(compareVersions(getVersion(), supportRange) >= 0)) return UpgradeType.Full
  // An empty RESOURCES_PATH falls back to the application path, just as a missing one does.
  const folder = String(getProcessEnv('RESOURCES_PATH') ?? '') || (await askShell('app-getAppPath'))
  return (await canWrite(folder)) ? UpgradeType.Incremental : UpgradeType.Full
}

export const incrementUpdate = () => bridge()?.updater.useIncUpdater({ manifest: lastManifest })
