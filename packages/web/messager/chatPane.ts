import { type Component, shallowRef } from 'vue'
import { logger } from '#common/logger'

/** The pane of a chat, once it is loaded. With its messages and its composer it is too large for the list to wait for. */
export const chatPane = shallowRef<Component>()

export async function loadChatPane(): Promise<void> {
  try {
    chatPane.value ??= (await import('./chat/FsMessageBar.vue')).default
  } catch (error) {
    logger.error({ message: '加载聊天页面失败', extra: { error } })
  }
}
