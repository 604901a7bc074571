import { KWIMCache } from '../cache'
import type { IMPubAccount } from './pubAccount'

/** What the id of an account tells: notification accounts are known by it, like "pubaccount_SPACE_feed". */
export function readAccountId({ id, spaceId }: IMPubAccount): Partial<IMPubAccount> {
  const { DEFAULT_PHOTO, PUB_CONFIG } = KWIMCache.getConfig()
  if (id === 'spaceassistant') return { photo: DEFAULT_PHOTO.SPACEASSISTANT }
  if (Object.hasOwn(PUB_CONFIG, id)) {
    const { type: notifyType, ...described } = PUB_CONFIG[id]!
    return { ...described, notifyType, pubType: 'pubaccount' }
  }
  return spaceId ? {} : readSpaceAccount(id)
}

function readSpaceAccount(id: string): Partial<IMPubAccount> {
  const { name: account, type: kinds } = KWIMCache.getConfig().PUB_TYPE.pubaccount
  const [pubType, spaceId, notifyType] = id.split('_')
  if (notifyType === undefined) return {}
  const isKnown = pubType === account && Object.hasOwn(kinds, notifyType)
  return { pubType, spaceId, ...(isKnown && { ...kinds[notifyType], notifyType }) }
}
