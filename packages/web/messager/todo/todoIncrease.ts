import { numberIn } from '#common/json'
import { isError, serviceApi } from '#http'
import { DBManager } from '#im/database'

const limit = 1000

const readTime = async (keyword: string) => numberIn(await DBManager.manager.readCache({ keyword })) ?? 0

async function pull(userId: string | undefined, isAgain = false) {
  const [clearTs, ts] = [await readTime('todoClearTs'), await readTime('todoListNextTs')]
  const reply = await serviceApi.todoCenter.getTodoIncrease({ userId, limit, clearTs, ts })
  if (isError(reply) || !reply.result) return reply
  const { clearAll, data, nextTs } = reply.result
  if (clearAll) {
    // While this computer's clock is behind the service's, the answer to the second pull is the same.
    if (isAgain) return reply
    await DBManager.todoMessage.deleteAll()
    await DBManager.manager.saveCache({ keyword: 'todoClearTs', value: Date.now() })
    void pull(userId, true)
  } else if (data) {
    const isStored = !data.length || (await DBManager.todoMessage.insertTodo(data))
    const time = numberIn(nextTs) ?? 0
    // what could not be stored comes again
    if (isStored) await DBManager.manager.saveTime({ keyword: 'todoListNextTs', since: ts, time })
  }
  return reply
}

/** Stores which to-dos have changed since the last time. */
export const getTodoIncrease = ({ userId }: { userId?: string }) => pull(userId)

/** Stores the categories of what the user started. */
export async function categoryInitiate({ userId }: { userId?: string }): Promise<void> {
  const reply = await serviceApi.todoCenter.categoryInitiate({ userId })
  if (isError(reply) || reply.flag !== 0 || !reply.result) return
  await DBManager.todoMessage.insertTodoCate(reply.result, 'initiateCategory')
}
