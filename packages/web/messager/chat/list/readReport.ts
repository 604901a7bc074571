import { onActivated, onDeactivated, onScopeDispose } from 'vue'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { KWIMCache } from '#im/cache'

/**
 * Tells that the user has read a conversation, as often as there may be something new. What nobody sees stays unread:
 * the page lives on while the user is in another section, or in another window.
 */
export function useReadReport(conversationId: string): () => Promise<void> {
  let isShown = true
  onActivated(() => {
    isShown = true
    void reportRead()
  })
  onDeactivated(() => void (isShown = false))
  onScopeDispose(() => void (isShown = false))

  async function reportRead(): Promise<void> {
    try {
      const isFocused = await askShell('win-isFocused')
      if (isFocused && isShown) KWIMCache.getMessageManager().renderMessageList(conversationId)
    } catch (error) {
      logger.error({ message: '查询窗口焦点失败', extra: { error } })
    }
  }
  return reportRead
}
