import type { UpgradeTriggerName } from '#constant/upgrade'
import type { UpgradeAnswer } from '#common/actions/upgrade'
import { untilAnswered } from '#http/untilAnswered'
import { vuexBridge } from '#common/vuexBridge'
import { checkUpgradeVersion as check } from './upgrade'

/** Half an hour's. Some deployments know no releases. */
const mostAttempts = 30

const signedIn = () => vuexBridge.getLogonUser()?.member_id

/** Nobody waits for the checks that the client makes by itself: they are made until the service answers. */
function keepChecking(trigger: UpgradeTriggerName) {
  const member = signedIn()
  let attempts = 0
  const ask = async ({ success, error }: { success?: () => void; error?: () => void }) =>
    (await check(trigger))?.hasFailed && ++attempts < mostAttempts ? error?.() : success?.()
  untilAnswered(
    options => void ask(options),
    {},
    { event: '检查新版本', isWanted: () => signedIn() === member },
  )
}

export async function checkUpgradeVersion(trigger: UpgradeTriggerName): Promise<UpgradeAnswer | undefined> {
  if (trigger !== 'OnUserLogin' && trigger !== 'OnReceiveIM') return check(trigger)
  keepChecking(trigger)
}
