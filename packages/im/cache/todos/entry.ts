import { KWIMCache } from '../cache'
import { IMTodoDigest } from '../digests/todoDigest'
import type { DigestUpdate } from '../types'

/** The to-do centre's row in the conversation list, once it is there. */
export function todoEntry(): IMTodoDigest | undefined {
  const entry = KWIMCache.getDigestManager().getTodoDigest()
  return entry instanceof IMTodoDigest ? entry : undefined
}

export const updateTodoEntry = (update: DigestUpdate) =>
  KWIMCache.getDigestManager().updateCache({
    id: KWIMCache.getConfig().TODO_CONFIG.id,
    type: 'todo',
    ...update,
  })
