import { isTenantAssistant } from '#common/ids'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { CHAT_TYPE } from '#im/client'
import type { StoredMessage } from '#im/database'
import { maskOf } from '#web/shared/search/maskOf'
import { searchMatchSummary } from '#web/shared/searchMatchSummary'
import type { MessageHit, MessageHitGroup } from '../types'

/** The conversation of an assistant that the user has no more. */
const isHiddenAgentHit = ({ oppositeId, type }: StoredMessage) =>
  isTenantAssistant(oppositeId) &&
  type === CHAT_TYPE.PUB_ACCOUNT &&
  !KWIMCache.getDigestManager().secretaryList.includes(oppositeId)

/** Stored messages as the user may see them. */
export function normalizeGlobalSearchMessageRows(rows: readonly StoredMessage[]): MessageHit[] {
  return rows.flatMap(row => {
    if (isHiddenAgentHit(row) || row.isVisible === '1') return []
    const mask = maskOf(row)
    const hit = { ...row, dateline: row.dateline || row.ts, isMasked: Boolean(mask) }
    if (mask) return { ...hit, showContent: mask, content: '', matchText: '' }
    return { ...hit, showContent: searchMatchSummary(row) || row.matchText || lang('暂不支持预览的消息') }
  })
}

const newGroup = (hit: MessageHit): MessageHitGroup => ({
  key: hit.oppositeId,
  oppositeId: hit.oppositeId,
  type: hit.type,
  items: [],
  total: 0,
  isCounted: false,
  ts: hit.ts,
  sortId: hit.id,
  dateline: hit.dateline,
  sessionVersion: hit.sessionVersion,
})

/** Hits by conversation. They come newest first, as the groups do whose newest hits they are. */
export function mergeMessageHits(
  groups: readonly MessageHitGroup[],
  hits: readonly MessageHit[],
): MessageHitGroup[] {
  const merged = new Map(groups.map(group => [group.key, group]))
  for (const hit of hits) {
    if (!hit.oppositeId) continue
    const group = merged.get(hit.oppositeId) ?? newGroup(hit)
    if (group.items.some(({ id }) => id === hit.id)) continue
    const items = [...group.items, hit].toSorted((one, other) => other.sessionVersion - one.sessionVersion)
    merged.set(group.key, {
      ...group,
      items,
      total: Math.max(group.total, items.length),
      dateline: Math.max(group.dateline, hit.dateline),
      sessionVersion: Math.max(group.sessionVersion, hit.sessionVersion),
    })
  }
  return [...merged.values()]
}
