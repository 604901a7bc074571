import { logger } from '#common/logger'
import { CHAT_TYPE, type ParsedMessage } from '#im/client'
import { KWIMCache } from '../cache'
import { type Pull, createPullQueue } from './pullQueue'
import type { VersionSummary } from './records'
import { countOutRevoked } from './revocations'
import { showUnreadCalls } from './unreadCalls'
import { currentSession } from '../session'

const SLICE = 200
/** More than this is not pulled: older messages come when the user scrolls back to them. */
const LARGEST_GAP = 500
const NEWEST = 20
/** So many unread messages of a group are looked through for one that mentions the user. */
const LOOKED_THROUGH = 2000

const chatTypes: string[] = Object.values(CHAT_TYPE)

type Slice = Pick<Pull, 'startVersion' | 'endVersion'>

/** The versions above the first one up to the other, the newest slice first. */
function slicesOf(pulled: number, newest: number): Slice[] {
  const slices: Slice[] = []
  for (let endVersion = newest; endVersion > pulled; endVersion -= SLICE) {
    slices.push({ startVersion: Math.max(pulled, endVersion - SLICE), endVersion })
  }
  return slices
}

/** Up to which version the messages of a conversation were pulled. */
const markOf = (id: string) => `${id}_1`

/** At a sign-in thousands of conversations ask for theirs in one moment: they are read together. */
function markReader() {
  let next: { keywords: string[]; marks: Promise<Map<string, string>> } | undefined

  async function readNext() {
    await undefined
    const { keywords } = next!
    next = undefined
    return KWIMCache.database.manager.readCaches(keywords)
  }

  return async function readMark(id: string): Promise<number> {
    const keyword = markOf(id)
    next ??= { keywords: [], marks: readNext() }
    next.keywords.push(keyword)
    try {
      return Number((await next.marks).get(keyword)) || 0
    } catch {
      return 0
    }
  }
}

/** What has arrived over the connection since the last pull was stored then, and is not missing. */
async function findFirstMissing(id: string, pulled: number, newest: number): Promise<number> {
  if (newest - pulled <= LARGEST_GAP) return pulled
  try {
    const stored = await KWIMCache.database.message.getUnbrokenVersion({ oppositeId: id, version: pulled })
    return Math.min(stored ?? pulled, newest)
  } catch (err) {
    logger.warn({ message: '读取本地消息版本失败', extra: { id, err } })
    return pulled
  }
}

const saveMark = (id: string, version: number) =>
  void KWIMCache.database.manager
    .saveCache({ keyword: markOf(id), value: String(version) })
    .catch((err: unknown) => logger.warn({ message: '保存消息版本号失败', extra: { id, err } }))

/** Own messages whose acceptance the connection has swallowed. */
function takeArrived(pulled: readonly (ParsedMessage | undefined)[]): void {
  const messages = KWIMCache.getMessageManager()
  for (const message of pulled) if (message && messages.get(message.id)?.temped) messages.updateCache(message)
}

/** Brings the stored messages of a conversation up to its newest version. */
export function missingMessages() {
  const pull = createPullQueue()
  const readMark = markReader()

  /** `removed`: the newest message was deleted, and the list shows another one. */
  return async function offlineMessages(
    { id, type, sessionVersion, readedVersion }: VersionSummary,
    removed?: number | boolean,
    callback?: (newest?: ParsedMessage) => void,
  ): Promise<void> {
    if (!chatTypes.includes(type)) return
    const isCurrent = currentSession()
    const mark = await readMark(id)
    const pulled = await findFirstMissing(id, mark, sessionVersion)
    if (!isCurrent()) return
    if (pulled !== mark) saveMark(id, pulled)
    /** The row shows the newest message, unless that is deleted or for others alone. */
    function showOther() {
      const digests = KWIMCache.getDigestManager()
      const newest = digests.getConversation(id)?.message
      const isForOthers = newest?.isVisible === false
      if ((removed || newest?.deleteMsg) && type === CHAT_TYPE.CHAT) void digests.getLocalDigest(id)
      if (isForOthers && type === CHAT_TYPE.GROUP_CHAT) void digests.getLocalDigestByVisibles(id, true)
    }
    if (sessionVersion === pulled) {
      showOther()
      return callback?.()
    }

    const isTooFar = sessionVersion - pulled > LARGEST_GAP
    const startVersion = sessionVersion - NEWEST
    const slices = isTooFar
      ? [{ startVersion, endVersion: sessionVersion }]
      : slicesOf(pulled, sessionVersion)
    logger.info({ message: '处理离线消息请求队列', extra: { id, taskCount: slices.length } })

    let left = slices.length
    /** Nothing is missing any more once the last of them has ended. */
    function ended() {
      if (--left === 0) saveMark(id, sessionVersion)
    }

    /** Somebody may have called for the user before the newest messages. Those back to there are stored with it. */
    async function lookBefore(version: number): Promise<void> {
      await showUnreadCalls(id)
      const entry = KWIMCache.getDigestManager().getConversation(id)
      if (!entry || !isCurrent() || entry.atVersion || type !== CHAT_TYPE.GROUP_CHAT) return
      const first = Math.max(pulled, entry.readedVersion, sessionVersion - LOOKED_THROUGH)
      if (version <= first) return
      const before = Math.max(first, version - SLICE)
      pull([
        {
          id,
          type,
          readedVersion,
          startVersion: before,
          endVersion: version,
          success: ({ list }) => countOutRevoked(id, list),
          saveFinish: ({ list }) => void (list.length && lookBefore(before)),
        },
      ])
    }

    function stored() {
      showOther()
      if (!isTooFar) return void showUnreadCalls(id)
      void lookBefore(startVersion)
      const cut = { oppositeId: id, startVersion: 1, endVersion: startVersion }
      void KWIMCache.database.message.deleteMessageByRangeVersion(cut)
      logger.info({ message: '消息差超过500条，移除最新20条之前的消息', extra: { id, startVersion } })
    }

    function takeNewest(list: readonly (ParsedMessage | undefined)[] = []) {
      const newest = list.find(message => message?.sessionVersion === sessionVersion)
      if (!newest) {
        const message = '未找到最新消息, 摘要显示的内容可能不是最新'
        logger.warn({ message, extra: { id, sessionVersion } })
      }
      callback?.(newest)
    }

    pull(
      slices.map(slice => ({
        ...slice,
        id,
        type,
        readedVersion,
        success: ({ list }) => {
          if (slice.endVersion === sessionVersion) takeNewest(list)
          countOutRevoked(id, list ?? [])
          takeArrived(list ?? [])
        },
        error: () => logger.warn({ message: '离线消息请求失败', extra: slice }),
        saveFinish: stored,
        ended,
      })),
    )
  }
}
