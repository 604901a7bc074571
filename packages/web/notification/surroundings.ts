import type { Router } from 'vue-router'
import { logger } from '#common/logger'
import { askShell, hasShell, runCommand } from '#common/shell'
import type { Invoke } from '#preload/signatures'
import type { GrowlRequest } from '#preload/localActionTypes'
import { config } from '#web/base'

/** The window and the page around what happens to conversations. */
export interface Surroundings {
  ask: Invoke
  /** Shows a notice outside of the window. */
  growl: (request: GrowlRequest) => void
  isMac: boolean
  isWin: boolean
  /** Whose conversation the page shows. */
  openConversation: () => { id: string; type: string } | undefined
  openFriendRequests: () => void
}

export function surroundingsOf(router: Router): Surroundings {
  const { isMac, isWin } = config.platform
  return {
    ask: askShell,
    growl: request => void (hasShell() && runCommand('notification-growl', request)),
    isMac,
    isWin,
    openConversation() {
      const { name, params } = router.currentRoute.value
      return name === 'IM' ? { id: String(params.id), type: String(params.type) } : undefined
    },
    openFriendRequests: () => void router.replace('/main/contacts/friendRecv'),
  }
}

/**
 * Whether the user is looking at the window. A burst of messages asks once. Without an answer the user counts as
 * away, so that nothing passes for read that nobody has seen.
 */
export function focusQuestion(ask: Invoke): () => Promise<boolean> {
  let running: Promise<boolean> | undefined

  async function question() {
    try {
      return await ask('win-isFocused')
    } catch (error) {
      logger.error({ message: '查询窗口焦点失败', extra: { error } })
      return false
    } finally {
      running = undefined
    }
  }

  return () => (running ??= question())
}
