import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { ask } from '#im/client'
import { slicesOf } from '#im/database/slices'
import { KWIMCache } from '../cache'
import { IMTodo } from '../todos/todo'
import type { Digest, TodoUpdate } from '../types'
import { persist } from '../persist'
import { localDigests } from './localDigests'
import type { DigestLoading, DigestStart } from './records'
import { getRemote } from './remoteDigests'
import { currentSession } from '../session'
import { showStoredRows } from './storedRows'

/** So many conversations fill the screen, and are read in a few milliseconds. */
const SCREENFUL = 20
/** So many of the others are put into the list within a frame. */
const PORTION = 50
/** A busy page or a hidden window may never be idle. After so long the others come without waiting for that. */
const PATIENCE = 2000

const notifications = { id: 'notify_app', type: 'pubaccount', force: true }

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
  persist('getTodoDigest', KWIMCache.chat.getTodoDigest, {
    watch: KWIMCache.getDigestManager().recounts.watch(KWIMCache.getConfig().TODO_CONFIG.id),
    accessToken: KWIMCache.getAccessToken(),
    sessionId: KWIMCache.getSessionId(),
    success(summary) {
      const entry = summary && showTodos(summary)
      options.success?.(entry)
    },
    error: options.error,
  })
}

interface TodoSummary {
  todoCount?: number
  unReadCount?: number
  abstractItem: TodoUpdate
}

function showTodos({ todoCount, unReadCount, abstractItem }: TodoSummary): Digest | undefined {
  let message: IMTodo | undefined
  if (Object.keys(abstractItem).length) {
    message = new IMTodo()
    message.build(abstractItem)
  }
  const todos = { type: 'todo', id: 'todo_digest', todoCount, unReadCount, message, updateByNet: true }
  return KWIMCache.getDigestManager().updateCache(todos)
}

/** What the list begins with. All the others would keep the user waiting. */
async function showFirst(urgentVersions: Record<string, number>): Promise<Set<string>> {
  const isCurrent = currentSession()
  const pinned = KWIMCache.getProfileManager().getStickIds()
  const rows = await ask(KWIMCache.database.digest.getDigest, { pinned, limit: pinned.length + SCREENFUL })
  if (isCurrent()) await showStoredRows(rows, urgentVersions)
  return new Set(rows.map(({ id }) => id))
}

/** Little by little, when there is time: the user's own questions to the database never wait behind more than a portion. */
async function showOthers(
  shown: Set<string>,
  urgentVersions: Record<string, number>,
  isWanted: () => boolean,
) {
  const { clock, database, idle } = KWIMCache
  const overdue = new Promise<void>(done => clock.after(PATIENCE, done))
  const turn = () => Promise.race([overdue, new Promise(done => idle(done))])
  await turn()
  if (!isWanted()) return
  const ids = (await database.digest.getDigestIds().catch(logUnread)) ?? []
  for (const portion of slicesOf(
    ids.filter(id => !shown.has(id)),
    PORTION,
  )) {
    await turn()
    if (!isWanted()) return
    const rows = await database.digest.getDigestsByIds(portion).catch(logUnread)
    if (rows && isWanted()) await showStoredRows(rows, urgentVersions)
  }
  logger.info({ message: '本地摘要数据处理完毕' })
}

/** Fills the list: from the stored rows first, then with what has changed since. */
export function digestLoading(): DigestLoading {
  /** Neither has the user left, nor another load begun. */
  const load = newestRequest(() => KWIMCache.getDigestManager().session)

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

  async function showStored(isWanted = load.begin()): Promise<{ count: number; others?: Promise<void> }> {
    const isCurrent = currentSession()
    const [urgentVersions] = await Promise.all([
      readUrgentVersions(),
      KWIMCache.getProfileManager().readProfileCache(),
    ])
    const shown = await showFirst(urgentVersions).catch(logUnread)
    if (!isCurrent()) return { count: 0 }
    KWIMCache.getDigestManager().updateCache(notifications)
    const others = shown && showOthers(shown, urgentVersions, isWanted)
    void others?.then(() => {
      if (isWanted()) void KWIMCache.getMessageManager().showUnsent()
    })
    return { count: shown?.size ?? 0, others }
  }

  async function initCache(page: DigestStart = {}): Promise<void> {
    const isCurrent = currentSession()
    const isWanted = load.begin()
    const [time, { others }] = await Promise.all([readTime(), showStored(isWanted)])
    if (!isCurrent()) return
    // what could not be read is asked for anew
    const timeStamp = others ? time : 0
    showAlarms()
    logger.info({ message: '开始加载远端摘要', extra: { timeStamp } })
    const remote = loadRemote(timeStamp, page)
    getRemoteTodo({ success: page.todoLoaded })
    void others?.then(() => {
      if (isCurrent()) void KWIMCache.getMessageManager().takeKeptReceipts()
    })
    await Promise.all([others, remote])
    // of overlapping loads the last one says it
    if (isWanted()) page.allDigestLoaded?.()
  }

  return { initCache, showStored, getRemote, getRemoteTodo, getUrgentVersions, ...localDigests() }
}
