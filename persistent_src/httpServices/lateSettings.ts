import { errorText } from '#constant/errorText'
import { applyDeployment } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { logger } from '#common/logger'
import { askShell, hasShell } from '#common/shell'
import { updateAppDomains } from './domainUpdates'

let seeking: Promise<void> | undefined
let reason = ''

/** Why the settings are still missing, in the words of whoever knows. */
export const settingsFailure = () => reason

async function seek(ask: typeof askShell) {
  try {
    applyDeployment(await ask('seek-deployment'))
  } catch (error) {
    reason = errorText(error)
    return logger.info({ message: '仍未获取到服务配置', extra: { error } })
  }
  await updateAppDomains()
}

/**
 * A client whose first start found no service has no keys and no addresses. Each request looks for them first, so that
 * all goes on as soon as the service is there. Nothing to wait for when they are known.
 */
export function findSettings(ask = askShell): Promise<void> | undefined {
  if (deploymentSettings.identityPublicKey || !hasShell()) return undefined
  return (seeking ??= seek(ask).finally(() => (seeking = undefined)))
}
