import { onActivated } from 'vue'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { KWIMCache } from '#im/cache'
import { useOnScreen } from '#web/shared/onScreen'

/** Tells that the user has read a conversation, as often as there may be something new. What nobody sees stays unread. */
export function useReadReport(conversationId: string): () => Promise<void> {
  const isOnScreen = useOnScreen()
  onActivated(() => void reportRead())
  /** What comes before the shell has answered is in that report. */
  let isAsking = false

  async function reportRead(): Promise<void> {
    if (isAsking) return
    isAsking = true
    try {
      const isFocused = await askShell('win-isFocused')
      if (isFocused && isOnScreen()) KWIMCache.getMessageManager().renderMessageList(conversationId)
    } catch (error) {
      logger.error({ message: '查询窗口焦点失败', extra: { error } })
    } finally {
      isAsking = false
    }
  }
  return reportRead
}
