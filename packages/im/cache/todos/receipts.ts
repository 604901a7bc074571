import type { Callbacks } from '#im/client'
import { KWIMCache } from '../cache'
import { inSession } from '../session'
import { todoEntry, updateTodoEntry } from './entry'

const credentials = () => ({ accessToken: KWIMCache.getAccessToken(), sessionId: KWIMCache.getSessionId() })

/** Tells the service what the user has seen. */
export const todoReceipts = () => ({
  sendToDoReadedReceipts({ id, tenantId }: { id: string; tenantId: string }): void {
    const todo = KWIMCache.getTodoManager().get(id)
    if (!todo || todo.readTs !== -1) return
    const { spaceId: qz_id = '', appId = '', businessKey = '' } = todo
    KWIMCache.chat.sendToDoReadedReceipts({
      ...credentials(),
      qz_id,
      appId,
      businessKey,
      tenantId,
      success: inSession(() => {
        // The service's push says the same, and how many are left.
        if (todo.readTs !== -1) return
        todo.readTs = KWIMCache.clock.now()
        KWIMCache.changed(todo)
        const entry = todoEntry()
        if (entry) updateTodoEntry({ unReadCount: entry.unreadNum - 1 })
      }),
    })
  },

  /** All that are loaded were seen. */
  sendToDoReceipts(): void {
    const newest = KWIMCache.getTodoManager().getLast()
    if (!newest) return
    const { latestReadTs: known = 0 } = todoEntry() ?? {}
    const latestReadTs = newest.createTsLong
    updateTodoEntry({ unReadCount: 0 })
    if (latestReadTs <= known) return
    const success = inSession(() => void updateTodoEntry({ unReadCount: 0, latestReadTs }))
    KWIMCache.chat.sendToDoReceipts({ latestReadTs, success })
  },

  /** Takes all to-dos off the list. The service's push then marks them here. */
  ignoreAllTodoMessage({ success, error }: { ids?: string[] } & Callbacks): void {
    KWIMCache.chat.ignoreAllTodoMessage({ ...credentials(), success, error })
  },
})
