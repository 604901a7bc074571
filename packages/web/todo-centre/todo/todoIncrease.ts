import { numberIn } from '#common/json'
import { isError, serviceApi } from '#http'
import type { Pull } from '#http/incrementCaches'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { answered } from './answered'

const limit = 1000

const readTime = async (keyword: string) => numberIn(await DBManager.manager.readCache({ keyword })) ?? 0

async function pull({ userId, isWanted }: Pull, isAgain = false) {
  const [clearTs, ts] = [await readTime('todoClearTs'), await readTime('todoListNextTs')]
  const withLaterChanges = KWIMCache.getTodoManager().changes.begin()
  const ask = () => serviceApi.todoCenter.getTodoIncrease({ userId, limit, clearTs, ts })
  const reply = await (isWanted ? answered('同步待办增量', ask, isWanted) : ask())
  if (isError(reply) || !reply.result) return reply
  const { clearAll, data, nextTs } = reply.result
  if (clearAll) {
    // While this computer's clock is behind the service's, the answer to the second pull is the same.
    if (isAgain) return reply
    await DBManager.todoMessage.deleteAll()
    await DBManager.manager.saveCache({ keyword: 'todoClearTs', value: Date.now() })
    void pull({ userId, isWanted }, true)
  } else if (data) {
    const isStored = !data.length || (await DBManager.todoMessage.insertTodo(data.map(withLaterChanges)))
    const time = numberIn(nextTs) ?? 0
    // what could not be stored comes again
    if (isStored) await DBManager.manager.saveTime({ keyword: 'todoListNextTs', since: ts, time })
  }
  return { ...reply, result: { ...reply.result, data: data?.map(withLaterChanges) } }
}

/** Stores which to-dos have changed since the last time. */
export const getTodoIncrease = (request: Pull) => pull(request)

/** Stores the categories of what the user started. */
export async function categoryInitiate({ userId }: { userId?: string }): Promise<void> {
  const reply = await serviceApi.todoCenter.categoryInitiate({ userId })
  if (isError(reply) || reply.flag !== 0 || !reply.result) return
  await DBManager.todoMessage.insertTodoCate(reply.result, 'initiateCategory')
}
