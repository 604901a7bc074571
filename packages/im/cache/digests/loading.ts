import { logger } from '#common/logger'
import { KWIMCache } from '../cache'
import { IMTodo } from '../todos/todo'
import type { Digest, StoredConversation, TodoUpdate } from '../types'
import { localDigests } from './localDigests'
import type { DigestLoading, DigestStart } from './records'
import { getRemote } from './remoteDigests'
import { currentSession } from './session'
import { showStoredRows } from './storedRows'

/** So many conversations fill the screen, and are read in a few milliseconds. */
const PORTION = 20

const notifications = { id: 'notify_app', type: 'pubaccount', force: true }

const readRows = (first: { pinned?: string[]; limit?: number } = {}) =>
  new Promise<StoredConversation[]>(
    (success, error) => void KWIMCache.database.digest.getDigest({ ...first, success, error }),
  )

const logUnread = (err: unknown): undefined =>
  void logger.warn({ message: '本地摘要读取失败', extra: { err } })

/** Only who has alarms has an entry for them. */
function showAlarms(): void {
  const isCurrent = currentSession()
  void KWIMCache.database.notify.getAlarmCount({
    success({ count }) {
      if (count > 0 && isCurrent()) {
        KWIMCache.getDigestManager().updateCache({ ...notifications, id: 'notify_alarm' })
      }
    },
  })
}

async function readTime(): Promise<number> {
  try {
    return Number(await KWIMCache.database.manager.readCache({ keyword: 'digestTs' })) || 0
  } catch (err) {
    logger.warn({ message: '查询本地摘要时间戳异常, 会导致摘要更新失败', extra: { err } })
    return 0
  }
}

async function getUrgentVersions(): Promise<Record<string, number>> {
  const versions: Record<string, number> = {}
  for (const row of (await KWIMCache.database.urgent.queryUreadUrgent()) ?? []) {
    const { oppositeId, sessionVersion, unreadNum } = row
    if (!oppositeId || !unreadNum) continue
    versions[oppositeId] = Math.max(versions[oppositeId] ?? 0, sessionVersion || 1)
  }
  return versions
}

async function readUrgentVersions(): Promise<Record<string, number>> {
  try {
    return await getUrgentVersions()
  } catch (err) {
    logger.warn({ message: '数据库查询失败，可能导致摘要更新失败', extra: { err } })
    return {}
  }
}

function getRemoteTodo(options?: Parameters<DigestLoading['getRemoteTodo']>[0]): void {
  if (!options) return
  const isCurrent = currentSession()
  KWIMCache.chat.getTodoDigest({
    accessToken: KWIMCache.getAccessToken(),
    sessionId: KWIMCache.getSessionId(),
    success(summary) {
      if (!isCurrent()) return
      const entry = summary && showTodos(summary)
      options.success?.(entry)
    },
    error: options.error,
  })
}

function showTodos({
  todoCount,
  unReadCount,
  abstractItem,
}: {
  todoCount?: number
  unReadCount?: number
  abstractItem: TodoUpdate
}): Digest | undefined {
  let message: IMTodo | undefined
  if (Object.keys(abstractItem).length) {
    message = new IMTodo()
    message.build(abstractItem)
  }
  const todos = { type: 'todo', id: 'todo_digest', todoCount, unReadCount, message, updateByNet: true }
  return KWIMCache.getDigestManager().updateCache(todos)
}

/** Fills the list: from the stored rows first, then with what has changed since. */
export function digestLoading(): DigestLoading {
  /** Cancels what waits for an idle moment. Each load has a list of its own. */
  let waiting: (() => void)[] = []

  /** What the list begins with. All the others would keep the user waiting. */
  async function showFirst(urgentVersions: Record<string, number>): Promise<Set<string>> {
    const isCurrent = currentSession()
    const pinned = KWIMCache.getProfileManager().getStickIds()
    const rows = await readRows({ pinned, limit: pinned.length + PORTION })
    if (isCurrent()) await showStoredRows(rows, urgentVersions)
    return new Set(rows.map(({ id }) => id))
  }

  const whenIdle = () => new Promise<void>(done => waiting.push(KWIMCache.idle(() => done())))

  /** Little by little, when there is time. Done when all are in the list. */
  async function showOthers(shown: Set<string>, urgentVersions: Record<string, number>) {
    const isCurrent = currentSession()
    const own = waiting
    // names and photos of the first ones go before
    await whenIdle()
    const all = (await readRows().catch(logUnread)) ?? []
    // another load has begun meanwhile, and says when all are there
    if (own !== waiting) return new Promise<void>(() => {})
    const rows = all.filter(({ id }) => !shown.has(id))
    const others: Promise<void>[] = []
    for (let start = 0; start < rows.length; start += PORTION) {
      const portion = rows.slice(start, start + PORTION)
      others.push(whenIdle().then(() => (isCurrent() ? showStoredRows(portion, urgentVersions) : undefined)))
    }
    await Promise.all(others)
    logger.info({ message: '本地摘要数据处理完毕' })
  }

  const loadRemote = (timeStamp: number, { remoteLoaded, urgentLoaded, error }: DigestStart) =>
    new Promise<void>(done =>
      getRemote({
        timeStamp,
        urgentLoaded,
        error,
        success(changes, ids) {
          const { updateMessageIds } = changes
          if (updateMessageIds) KWIMCache.getMessageManager().getUpdateMessages(updateMessageIds)
          remoteLoaded?.(changes, ids)
          done()
        },
      }),
    )

  async function showStored(): Promise<{ count: number; others?: Promise<void> }> {
    const isCurrent = currentSession()
    for (const cancel of waiting) cancel()
    waiting = []
    const [urgentVersions] = await Promise.all([
      readUrgentVersions(),
      KWIMCache.getProfileManager().readProfileCache(),
    ])
    const shown = await showFirst(urgentVersions).catch(logUnread)
    if (!isCurrent()) return { count: 0 }
    KWIMCache.getDigestManager().updateCache(notifications)
    return { count: shown?.size ?? 0, others: shown && showOthers(shown, urgentVersions) }
  }

  async function initCache(page: DigestStart = {}): Promise<void> {
    const isCurrent = currentSession()
    const [time, { others }] = await Promise.all([readTime(), showStored()])
    if (!isCurrent()) return
    // what could not be read is asked for anew
    const timeStamp = others ? time : 0
    showAlarms()
    logger.info({ message: '开始加载远端摘要', extra: { timeStamp } })
    const remote = loadRemote(timeStamp, page)
    getRemoteTodo({ success: page.todoLoaded })
    await Promise.all([others, remote])
    if (isCurrent()) page.allDigestLoaded?.()
  }

  return { initCache, showStored, getRemote, getRemoteTodo, getUrgentVersions, ...localDigests() }
}
