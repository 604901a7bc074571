/*
 * Asks the service for the categories with their counts, puts them into the cache and then into
 * the database. An error or a reply without a result stores nothing and gives false.
 */
import { isError, serviceApi } from '#http'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { placedCategories } from '../../centre/placedCategories'
import { answered } from '../answered'

/** Stores the categories, and how many to-dos wait in each. Says whether there are any. */
export async function getTodoCategoryList(isWanted: () => boolean): Promise<boolean> {
  const userId = vuexBridge.getLogonUser()?.member_id
  // Must begin before the request, to span the whole time that the reply takes.
  const withLaterChanges = placedCategories.begin()
  const ask = () => serviceApi.todoCenter.categoryTodoCount({ userId })
  const reply = await answered('读取待办分类', ask, isWanted)
  if (isError(reply) || !reply.result) return false
  for (const category of reply.result) KWIMCache.getTodoTypeManager().updateCates(category)
  await DBManager.todoMessage.insertTodoCate(reply.result.map(withLaterChanges))
  return true
}
