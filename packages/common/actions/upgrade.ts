import type { UpgradeTriggerName } from '#constant/upgrade'
import { action } from './action'

/** What a check has found. */
export interface UpgradeAnswer {
  update?: boolean
  version?: string
  /** Nobody could say: the service was not reached or refused. */
  hasFailed?: boolean
}

export const upgradeActions = {
  /** Looks for a newer client; the trigger says why. Answers nothing while one is being downloaded. */
  checkUpgradeVersion: action<UpgradeTriggerName, UpgradeAnswer | undefined>(),
}
