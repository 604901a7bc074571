import { storageKeyStarts } from '#common/storage'
import { KWIMCache } from '../cache'
import { ROSTER_SUBSCRIPTION_TYPE } from '../config/vocabulary'

/**
 * Who shares a tenant with the user. Those who do not, and are no friends, may not be written to; the page checks them
 * again at its next start.
 */
export function commonTenant() {
  const strangers = () => KWIMCache.getRosterManager().noCommonTenantRosterId
  const storageKey = () => storageKeyStarts.noCommonTenant + KWIMCache.chat.getUserID()

  /** Keeps the answer for a contact. True when that makes the contact a stranger. */
  function learn(id: string, hasCommonTenant: boolean): boolean {
    const roster = KWIMCache.getRosterManager().get(id)
    if (!roster) return false
    if (roster.hasCommonTenant !== hasCommonTenant) {
      roster.hasCommonTenant = hasCommonTenant
      KWIMCache.changed(roster)
    }
    const isStranger = !hasCommonTenant && roster.subscription !== ROSTER_SUBSCRIPTION_TYPE.BOTH
    if (isStranger) strangers()[id] = true
    return isStranger
  }

  return {
    updateCommonTenant({ id, hasCommonTenant }: { id: string; hasCommonTenant: boolean }): void {
      if (learn(id, hasCommonTenant)) KWIMCache.storage.set(storageKey(), strangers())
    },

    updateCommonTenantByBatch(_: unknown, answers: Record<string, boolean>): void {
      for (const [id, hasCommonTenant] of Object.entries(answers)) learn(id, hasCommonTenant)
      if (Object.keys(strangers()).length) KWIMCache.storage.set(storageKey(), strangers())
      else KWIMCache.storage.remove(storageKey())
    },
  }
}
