import { assistantIdOf, isTenantAssistant } from '#common/ids'
import { KWIMCache } from '../cache'
import type { Digest } from '../types'
import { groupNameOf } from './digestList'
import { IMFoldDigest } from './foldDigest'
import { IMNotifyDigest } from './notifyDigest'
import { isMuted } from './order'
import { IMTodoDigest } from './todoDigest'

const PAUSE = 500

/** Another built-in assistant, which never asks for attention. */
const SILENT = 'EC'

/** Whether what is unread here concerns the user outside of the list. */
function counts(entry: Digest): boolean {
  if (isMuted(entry) || entry instanceof IMFoldDigest) return false
  if (entry instanceof IMTodoDigest || entry instanceof IMNotifyDigest) return true
  if (!entry.from) return false
  const { id } = entry
  if (isTenantAssistant(id)) return KWIMCache.getDigestManager().secretaryList.includes(id)
  return id !== KWIMCache.getConfig().AI.id && id !== SILENT && !entry.parent && !groupNameOf(entry)
}

/** The numbers on the application. */
export function unreadTotals() {
  let cancel = () => {}

  function count() {
    const digests = KWIMCache.getDigestManager()
    const common = new Set(digests.commonSecretaryList.map(({ staffId }) => assistantIdOf(staffId)))
    let [unreadTotalNum, unreadAiTotalNum] = [0, 0]
    // what is muted must not light up for a moment
    const entries = KWIMCache.getProfileManager().getMuteInfo() ? digests.digestList : []
    for (const entry of entries) {
      if (counts(entry)) unreadTotalNum += entry.unreadNum
      if (common.has(entry.id) && entry.from && !isMuted(entry)) unreadAiTotalNum += entry.unreadNum
    }
    Object.assign(digests, { unreadTotalNum, unreadAiTotalNum })
    KWIMCache.onUnReadedNumChanged({ unreadTotalNum, unreadAiTotalNum })
  }

  return {
    /** Counts again after `delay` ms, unless something else changes until then. */
    getUnreadNum(delay?: number): void {
      cancel()
      cancel = KWIMCache.clock.after(typeof delay === 'number' ? delay : PAUSE, count)
    },
  }
}
