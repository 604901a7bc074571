import { errorText } from '#constant/errorText'
import { applyDeployment } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { pageEnvironment } from '#common/environment'
import { logger } from '#common/logger'
import { askShell, hasShell } from '#common/shell'
import { updateAppDomains } from './domainUpdates'

let seeking: Promise<boolean> | undefined
let reason = ''

/** Why the settings are still missing, in the words of whoever knows. */
export const settingsFailure = () => reason

/** Whether they are others than before. */
async function seek(ask: typeof askShell): Promise<boolean> {
  try {
    const { settings, server } = await ask('seek-deployment')
    const isKnown = JSON.stringify(settings) === JSON.stringify(deploymentSettings)
    if (isKnown && server === pageEnvironment().KORVANE_DOMAIN) return false
    applyDeployment(settings, server)
  } catch (error) {
    reason = errorText(error)
    logger.info({ message: '仍未获取到服务配置', extra: { error } })
    return false
  }
  await updateAppDomains()
  return true
}

/** A client that runs hears from nobody else that the service has moved. */
export const seekSettings = (ask = askShell): Promise<boolean> =>
  (seeking ??= seek(ask).finally(() => (seeking = undefined)))

/**
 * A client whose first start found no service has no keys and no addresses. Each request looks for them first, so that
 * all goes on as soon as the service is there. Nothing to wait for when they are known.
 */
export const findSettings = (): Promise<unknown> | undefined =>
  deploymentSettings.identityPublicKey || !hasShell() ? undefined : seekSettings()
