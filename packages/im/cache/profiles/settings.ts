import { CHAT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import type { Digest, DigestType, Peer } from '../types'

/** What the user has done to a conversation: nothing of it is heard, it leads the list, or it lies in the fold. */
export type Setting = 'mute' | 'stick' | 'groupAssistant'

export interface Conversation {
  id: string
  type: DigestType
}

/** Changes the other side of a conversation. People and the chat with oneself are made when they are missing. */
export function changePeer(setting: Setting, { id, type }: Conversation, value: boolean): Peer | undefined {
  const change = { [setting]: value }
  if (type === 'digitalAiAssistantDigest' && setting !== 'groupAssistant') {
    return changed(KWIMCache.getAssistantManager().get(id), change)
  }
  if (type === CHAT_TYPE.GROUP_CHAT) {
    // whoever is heard again, or no longer, has left the fold
    const left = setting === 'mute' && { groupAssistant: false }
    return changed(KWIMCache.getGroupManager().get(id), { ...change, ...left })
  }
  if (type === CHAT_TYPE.PUB_ACCOUNT) return changed(KWIMCache.getPubAccountManager().get(id), change)
  const isOwn = id === KWIMCache.chat.getUserID()
  const peers = isOwn ? KWIMCache.getAssistantManager() : KWIMCache.getRosterManager()
  return peers.updateCache({ id, ...change })
}

function changed<Record extends Peer & { build(update: object): unknown }>(
  peer: Record | undefined,
  change: object,
) {
  void peer?.build(change)
  return peer
}

/** Puts the conversation where it belongs now. */
export function refile({ id, type }: Conversation): Digest | undefined {
  const digests = KWIMCache.getDigestManager()
  return digests.get(id)?.type === type ? digests.updateCache({ id, type }) : undefined
}

/** The accounts of notifications have no other side: their entries are muted themselves. */
export function muteNotifications({ id, type }: Conversation, mute: boolean): void {
  const digests = KWIMCache.getDigestManager()
  if (type !== CHAT_TYPE.PUB_ACCOUNT) return
  if (id === 'notify_app' || (id === 'notify_alarm' && digests.get(id))) digests.updateCache({ id, mute })
}
