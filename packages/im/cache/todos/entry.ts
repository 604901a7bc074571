import { KWIMCache } from '../cache'
import { IMTodoDigest } from '../digests/todoDigest'
import type { DigestUpdate } from '../types'

/** The to-do centre's row in the conversation list, once it is there. */
export function todoEntry(): IMTodoDigest | undefined {
  const entry = KWIMCache.getDigestManager().getTodoDigest()
  return entry instanceof IMTodoDigest ? entry : undefined
}

/** To-dos have come, or were read or done. */
export function updateTodoEntry(update: DigestUpdate) {
  const digests = KWIMCache.getDigestManager()
  const { id } = KWIMCache.getConfig().TODO_CONFIG
  digests.recounts.note(id)
  return digests.updateCache({ id, type: 'todo', ...update })
}
