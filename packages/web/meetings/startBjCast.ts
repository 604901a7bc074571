/*
 * Hands the signed-in user and the cast options to the window that casts, in one message whose
 * outcome nobody waits for; without a bridge nothing is sent.
 */
import { copyOf } from '#common/json'
import type { CastOptions } from '#common/actions/meetings'
import { bridge } from '#common/shell'
import type { CastRequest } from '#constant/meetings'
import { useUserStore } from '#web/base'

/** The window that casts takes over who is signed in, and shows itself. */
export function startBjCast({ code, isAuto, isTip, requestId }: CastOptions): void {
  const { userInfo, userSetting } = useUserStore()
  // The flags travel as numbers: `true` becomes 1, `false` or a missing flag 0.
  const request: CastRequest = {
    code,
    isAuto: isAuto ? 1 : 0,
    isTip: isTip ? 1 : 0,
    requestId,
    userInfo: { ...copyOf(userInfo), newMsgIgnoreInCasting: userSetting.newMsgIgnoreInCasting ?? false },
  }
  void bridge()?.dataSync.sendToCast('dataSync.webPageInfo', request)
}
