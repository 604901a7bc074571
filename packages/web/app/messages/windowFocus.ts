/*
 * Reacts to the shell's messages that the window has lost or regained focus. Losing it has the
 * unread state noted for the tray; regaining it tells the page over the event bus, quiets the tray
 * and renews data that has grown stale.
 */
import { hearShell } from '#common/shell'
import { onScopeDispose } from 'vue'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { fetchExecutiveInfoIfStale } from '#http/executiveInfo'
import { config, refreshPendantsIfStale, useUserStore } from '#web/base'

const logFailure = (error: unknown) => logger.warn({ message: '窗口焦点变化处理失败', extra: { error } })

function onBlur() {
  if (!config.platform.isWin || !useUserStore().userSetting.newMsgReminder) return
  pageActions.snapshotUnreadForFlash().catch(logFailure)
}

/** Back at the window, the user sees what has come to the open conversation. */
export function useWindowFocus(openId: () => string): void {
  function onFocus() {
    $eventbus.$emit('messageCurrentUpdated', { type: 'focus' })
    $eventbus.$emit('onBedingMsg', { oppositeId: openId() })
    $eventbus.$emit('win-focus')
    if (config.platform.isWin) pageActions.clearTrayFlash().catch(logFailure)
    const { vlt_access_token: vltAccessToken, qz_id: qzId } = useUserStore().userInfo
    refreshPendantsIfStale({ vltAccessToken, qzId }).catch(logFailure)
    // Needs the token, whereas the pendants are asked for with or without one.
    if (vltAccessToken) fetchExecutiveInfoIfStale()
  }

  // Ends the listening together with the scope that called this.
  onScopeDispose(hearShell({ 'win-focus': onFocus, 'win-blur': onBlur }))
}
