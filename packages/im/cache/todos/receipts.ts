import type { Callbacks } from '#im/client'
import { KWIMCache } from '../cache'
import { inSession } from '../session'
import { IMTodoDigest } from '../digests/todoDigest'
import type { DigestUpdate } from '../types'

const credentials = () => ({ accessToken: KWIMCache.getAccessToken(), sessionId: KWIMCache.getSessionId() })

function getEntry(): IMTodoDigest | undefined {
  const entry = KWIMCache.getDigestManager().getTodoDigest()
  return entry instanceof IMTodoDigest ? entry : undefined
}

const updateEntry = (update: DigestUpdate) =>
  KWIMCache.getDigestManager().updateCache({
    type: 'todo',
    id: KWIMCache.getConfig().TODO_CONFIG.id,
    ...update,
  })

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
        const entry = getEntry()
        if (entry) updateEntry({ unReadCount: entry.unreadNum - 1 })
      }),
    })
  },

  /** All that are loaded were seen. */
  sendToDoReceipts(): void {
    const newest = KWIMCache.getTodoManager().getLast()
    if (!newest) return
    const { latestReadTs: known = 0 } = getEntry() ?? {}
    const latestReadTs = newest.createTsLong
    updateEntry({ unReadCount: 0 })
    if (latestReadTs <= known) return
    const success = inSession(() => void updateEntry({ unReadCount: 0, latestReadTs }))
    KWIMCache.chat.sendToDoReceipts({ latestReadTs, success })
  },

  /** Takes all to-dos off the list. The service's push then marks them here. */
  ignoreAllTodoMessage({ success, error }: { ids?: string[] } & Callbacks): void {
    KWIMCache.chat.ignoreAllTodoMessage({ ...credentials(), success, error })
  },
})
