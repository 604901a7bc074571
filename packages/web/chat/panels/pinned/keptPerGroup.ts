import { storage } from '#common/storage'
import { KWIMCache } from '#im/cache'

/** A value of the user's for each group, stored under a key that ends in his id. */
export function keptPerGroup<Value>(keyStart: string) {
  const key = () => keyStart + KWIMCache.chat.getUserID()
  const all = () => storage.get<Record<string, Value>>(key(), {})
  return {
    get: (groupId: string): Value | undefined => all()[groupId],
    set: (groupId: string, value: Value) => storage.set(key(), { ...all(), [groupId]: value }),
  }
}
