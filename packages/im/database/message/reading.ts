import { logger } from '#common/logger'
import type { DatabaseTools } from '../host'
import { type Outcome, report } from '../outcome'
import { selectByIds } from '../selectByIds'
import { type Statement, isOneOf } from '../statements'
import {
  buildAnchorWindowQuery,
  buildLastMessageQuery,
  buildMessageWindowQuery,
  buildVersionAtTimeQuery,
} from './messageQueries'
import type { Continuity, FileDigest, MarkedMessage, StoredMessage, StoredReplySummary } from './records'

const revoked = 13
const isUnread = 'coalesce(read, 0) <> 1'

interface Anchor {
  sessionVersion?: number
  msgId?: string
  ts?: number
}

export function reading({ dbClient, getNode }: DatabaseTools) {
  const all = <Row extends object>({ sql, values }: Statement) => dbClient.all<Row>(sql, values)

  const messagesOf = (ids: readonly string[]) => selectByIds<StoredMessage>(dbClient, 'newMessage', ids)

  async function versionOf(msgId: string) {
    try {
      const [row] = await messagesOf([msgId])
      return row?.sessionVersion
    } catch (err) {
      logger.warn({ message: '未查询到对应消息id的消息', extra: { msgId, err } })
    }
  }

  /** The first that leads to a version: the version itself, a message, a time. */
  async function findAnchor(oppositeId: string, { sessionVersion, msgId, ts }: Anchor) {
    if (Number(sessionVersion) > 0) return Number(sessionVersion)
    const version = msgId && (await versionOf(msgId))
    if (version || !(Number(ts) > 0)) return version || 0
    const [row] = await all<{ sessionVersion: number }>(
      buildVersionAtTimeQuery({ oppositeId, ts: Number(ts) }),
    )
    return row?.sessionVersion ?? 0
  }

  return {
    /** The messages above `startVersion` up to `endVersion`, newest first; without a range the newest ones. */
    async getMessageList({
      id,
      startVersion,
      endVersion,
      size,
      ...outcome
    }: {
      id: string
      startVersion?: number
      endVersion?: number
      size?: number
    } & Outcome<MarkedMessage[]>) {
      if (!id) return outcome.error?.('id 不能为空')
      const query = buildMessageWindowQuery({ oppositeId: id, startVersion, endVersion, size })
      return report(() => all<MarkedMessage>(query), outcome, readFailure)
    },

    /** The messages that end at a version, a message or a time, newest first; without any of them the newest ones. */
    async getMessageBySize({
      id,
      size,
      sessionVersion,
      msgId,
      ts,
      ...outcome
    }: { id: string; size?: number } & Anchor & Outcome<MarkedMessage[]>) {
      const { success, error } = outcome
      if (!id) return error?.('id 不能为空')
      const isAnchored = Number(sessionVersion) > 0 || Boolean(msgId) || Number(ts) > 0
      const find = async () => {
        const anchorVersion = isAnchored ? await findAnchor(id, { sessionVersion, msgId, ts }) : undefined
        if (anchorVersion === 0) return
        return all<MarkedMessage>(
          buildAnchorWindowQuery({ oppositeId: id, anchorVersion, size, includeAnchor: true }),
        )
      }
      const found = (rows?: MarkedMessage[]) =>
        rows ? success?.(rows) : error?.('anchor sessionVersion not found')
      return report(find, { success: found, error }, readFailure)
    },

    /** The last message that the user sees and has not deleted, as a list. */
    async getLastMsg({ oppositeId }: { oppositeId: string }) {
      if (oppositeId) return all<MarkedMessage>(buildLastMessageQuery({ oppositeId, visibleOnly: true }))
    },

    /** The same, deleted or not. */
    async getLastVisibleMsg({ oppositeId }: { oppositeId: string }) {
      const options = { visibleOnly: true, includeDeleteJoin: false }
      if (oppositeId) return all<StoredMessage>(buildLastMessageQuery({ oppositeId, ...options }))
    },

    /** Whether the stored messages of a conversation follow each other without gaps. */
    async getMsgContinuity({ oppositeId }: { oppositeId: string }): Promise<Continuity | null> {
      if (!oppositeId) return null
      const row = await dbClient.get<Record<string, number | null>>(
        `SELECT min(ts) AS minTime, min(sessionVersion) AS minSessionVersion,
           max(sessionVersion) AS maxSessionVersion, count(DISTINCT sessionVersion) AS versionCount
         FROM newMessage WHERE oppositeId = @oppositeId`,
        { oppositeId },
      )
      const minSessionVersion = row?.minSessionVersion ?? 0
      const maxSessionVersion = row?.maxSessionVersion ?? 0
      const versionCount = row?.versionCount ?? 0
      const expectedCount = versionCount && maxSessionVersion - minSessionVersion + 1
      const isContinuous = versionCount > 0 && expectedCount === versionCount
      const minTime = row?.minTime ?? 0
      return { minTime, minSessionVersion, maxSessionVersion, versionCount, expectedCount, isContinuous }
    },

    /** Up to which version the messages after this one are stored without a gap. */
    async getUnbrokenVersion({ oppositeId, version }: { oppositeId: string; version: number }) {
      const row = await dbClient.get<{ last: number | null }>(
        `SELECT max(sessionVersion) AS last FROM (
           SELECT sessionVersion, dense_rank() OVER (ORDER BY sessionVersion) AS place
           FROM newMessage WHERE oppositeId = @oppositeId AND sessionVersion > @version
         ) WHERE sessionVersion = @version + place`,
        { oppositeId, version },
      )
      return row?.last ?? version
    },

    /** From when to when there are messages of a conversation. */
    async getMsgRange({ oppositeId }: { oppositeId: string }) {
      if (!oppositeId) return null
      return dbClient.get<{ startTime: number | null; endTime: number | null }>(
        'SELECT min(ts) AS startTime, max(ts) AS endTime FROM newMessage WHERE oppositeId = @oppositeId',
        { oppositeId },
      )
    },

    async msgIsExist({ id }: { id: string }) {
      if (id) return (await messagesOf([id]))[0] ?? null
    },

    async getMessageByIds({ ids, error }: { ids: readonly string[]; error?: (reason: string) => void }) {
      if (!ids) return error?.('ids 不能为空')
      try {
        return await messagesOf(ids)
      } catch (err) {
        logger.error({ message: '由消息id集合获取消息失败', extra: { count: ids.length, err } })
        return []
      }
    },

    getMsgOriginContentByIds: ({ ids }: { ids: readonly string[] }) => messagesOf(ids),

    /** The conversations of these messages. */
    getOpposites: ({ ids }: { ids: readonly string[] }) =>
      selectByIds<{ oppositeId: string }>(dbClient, 'newMessage', ids, { columns: 'oppositeId' }),

    /** Something if the user has deleted the message here. */
    getDeleteMsg: async ({ id }: { id: string }) =>
      (
        await selectByIds<{ deleteMsg: string }>(dbClient, 'messageDelete', [id], { columns: 'deleteMsg' })
      )[0],

    /** Those of the messages that the user has deleted here. */
    getBatchDeleteMsg: ({ ids }: { ids: readonly string[] }) =>
      selectByIds<{ id: string }>(dbClient, 'messageDelete', ids, { columns: 'id' }),

    /** The messages since a time that mention the user, latest first. */
    async getAtMessage(since: { ts: number }) {
      if (!since) return null
      return dbClient.all<StoredMessage>(
        'SELECT * FROM newMessage WHERE contentType <> @revoked AND atMe = 1 AND ts >= @ts ORDER BY ts DESC',
        { revoked, ts: since.ts },
      )
    },

    /** What followed members wrote in groups since a time, latest first, and who is followed. */
    async getFollowMessage(since: { ts: number }) {
      if (!since) return
      const members = await dbClient.all<{ memberId: string }>('SELECT memberId FROM followMember')
      const followList = members.map(({ memberId }) => memberId)
      const senders = isOneOf('senderId', 'sender', followList.map(getNode))
      const list = await dbClient.all<StoredMessage>(
        `SELECT * FROM newMessage WHERE ${senders.sql} AND ts >= @ts AND type = 'groupchat' AND isVisible = '2'
         ORDER BY ts DESC`,
        { ...senders.values, ts: since.ts },
      )
      return { list, followList }
    },

    /** Whether a message since a time mentions the user and is unread. */
    async hasUnreadMention(since: { ts: number }) {
      const row = await dbClient.get(
        `SELECT 1 FROM newMessage WHERE contentType <> @revoked AND atMe = 1 AND ts >= @ts AND ${isUnread} LIMIT 1`,
        { revoked, ts: since.ts },
      )
      return Boolean(row)
    },

    /** Whether followed members wrote in groups since a time, whether any of it is unread, and who is followed. */
    async getFollowState(since: { ts: number }) {
      const members = await dbClient.all<{ memberId: string }>('SELECT memberId FROM followMember')
      const followList = members.map(({ memberId }) => memberId)
      const senders = isOneOf('senderId', 'sender', followList.map(getNode))
      const written = `SELECT 1 FROM newMessage
        WHERE ${senders.sql} AND ts >= @ts AND type = 'groupchat' AND isVisible = '2'`
      const row = await dbClient.get<{ some: number; unread: number }>(
        `SELECT EXISTS (${written}) AS some, EXISTS (${written} AND ${isUnread}) AS unread`,
        { ...senders.values, ts: since.ts },
      )
      return { hasMessage: Boolean(row?.some), hasUnread: Boolean(row?.unread), followList }
    },

    /** The newest unread messages that mention the user, and the newest in groups by whom he follows: their versions. */
    async getUnreadCalls({ ids }: { ids: readonly string[] }) {
      const members = await dbClient.all<{ memberId: string }>('SELECT memberId FROM followMember')
      const followed = isOneOf(
        'm.senderId',
        'sender',
        members.map(({ memberId }) => getNode(memberId)),
      )
      const chosen = isOneOf('m.oppositeId', 'id', ids)
      return dbClient.all<{ id: string; atVersion: number; followVersion: number }>(
        `SELECT m.oppositeId AS id,
           max(CASE WHEN m.atMe = 1 THEN m.sessionVersion ELSE 0 END) AS atVersion,
           max(CASE WHEN m.type = 'groupchat' AND ${followed.sql} THEN m.sessionVersion ELSE 0 END) AS followVersion
         FROM newMessage m LEFT JOIN digest d ON d.id = m.oppositeId
         WHERE ${chosen.sql} AND m.sessionVersion > coalesce(d.readedVersion, 0) AND m.contentType <> @revoked
           AND m.isVisible <> '1'
         GROUP BY m.oppositeId`,
        { ...followed.values, ...chosen.values, revoked },
      )
    },

    getReplyInfo: ({ ids, ...outcome }: { ids: readonly string[] } & Outcome<StoredReplySummary[]>) =>
      report(() => selectByIds<StoredReplySummary>(dbClient, 'messageReply', ids), outcome, readFailure),

    async queryFileDigest(fids: readonly string[]) {
      if (fids) return selectByIds<FileDigest>(dbClient, 'messageFileDigest', fids, { key: 'fid' })
    },
  }
}

const readFailure = { message: '读取本地数据库失败' }
