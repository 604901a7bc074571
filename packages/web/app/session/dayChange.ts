import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { refreshWorkStatus } from '#web/work-status/refreshWorkStatus'
import { attempt } from '#common/attempt'
import { updateGlobalData } from './theme'

/** The first message of a day brings up to date what only a new day changes. A clock that was set back begins one too. */
export function updateFormateTime(now = new Date()) {
  const digests = KWIMCache.getDigestManager()
  if (new Date(digests.lastUpdateDateTime).toDateString() === now.toDateString()) return
  digests.updateDateTime({ lastUpdateDateTime: now.getTime() })
  $eventbus.$emit('onUpdateFormateTime')
  updateGlobalData()
  void attempt('检查新版本', () => pageActions.checkUpgradeVersion('OnReceiveIM'))
  void attempt('刷新工作状态', () => refreshWorkStatus())
}
