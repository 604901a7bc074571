import { type Component, shallowRef } from 'vue'
import { logger } from '#common/logger'
import { nextFrame } from '#common/nextFrame'
import { type ConversationPlace, noPlace } from '#web/shared/place'

/** The pane of a chat, once it is loaded. With its messages and its composer it is too large for the list to wait for. */
export const chatPane = shallowRef<Component>()

let loading: Promise<void> | undefined

async function load() {
  try {
    chatPane.value = (await import('#web/chat/pane/FsMessageBar.vue')).default
  } catch (error) {
    loading = undefined
    logger.error({ message: '加载聊天页面失败', extra: { error } })
  }
}

/** One load for all who wait: a second import would not wait for the pane's styles, and overtake the first. */
export async function loadChatPane({ id }: ConversationPlace): Promise<void> {
  // as long as no chat is open, the list goes first
  if (!loading && id === noPlace.id) await nextFrame()
  await (loading ??= load())
}
