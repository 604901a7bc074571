import { fromJson, isRecord, numberIn } from '#common/json'
import { KWIMCache } from '../cache'
import type { DigestUpdate } from '../types'
import type { IMDigest } from './digest'

// The service numbers the messages of a conversation: 1, 2, 3 … What was read, loaded or marked is told by these versions.

const growing = [
  'revokedCount',
  'contactReadedVersion',
  'readedVersion',
  'sessionVersion',
  'atVersion',
  'followVersion',
] as const

/** It is known now how far the user has read, and be it not at all. */
export function endAssumption(entry?: IMDigest): void {
  if (entry?.isReadAssumed) Object.assign(entry, { isReadAssumed: false, readedVersion: 0 })
}

/** News arrive in any order: versions only grow. But what was assumed gives way to what is known. */
export function readVersions(entry: IMDigest, update: DigestUpdate): void {
  if (update.isReadAssumed) entry.isReadAssumed = !entry.readedVersion
  else if (numberIn(update.readedVersion)) endAssumption(entry)
  for (const name of growing) entry[name] = Math.max(entry[name], numberIn(update[name]) ?? 0)
  entry.urgentVersion = numberIn(update.urgentVersion) ?? entry.urgentVersion
  // a message without a version, which is on its way, says nothing of what is loaded
  const minVersion = numberIn(update.minVersion)
  if (minVersion) {
    entry.minVersion = update.searchFlag ? minVersion : Math.min(minVersion, entry.minVersion || minVersion)
  }
  entry.maxVersion = Math.max(entry.maxVersion, numberIn(update.maxVersion) ?? 0)
}

/** A stored row or an answer of the service may be older than what has arrived meanwhile: both hold. */
export function readHidden(entry: IMDigest, { unreadNotVisibleMsgIds: given }: DigestUpdate): void {
  const hidden = typeof given === 'string' ? fromJson(given) : given
  if (isRecord(hidden)) {
    entry.unreadNotVisibleMsgIds = { ...entry.unreadNotVisibleMsgIds, ...(hidden as Record<string, number>) }
  }
}

function saveHidden({ id: room, unreadNotVisibleMsgIds }: IMDigest): void {
  void KWIMCache.database.digest.updateDigestUnreadNotVisibleMsgIds({ room, unreadNotVisibleMsgIds })
}

/** Messages that the user may not see are not unread ones. */
export function hideMessage(entry: IMDigest, id: string, version: number): void {
  if (version <= entry.readedVersion || entry.unreadNotVisibleMsgIds[id] !== undefined) return
  entry.unreadNotVisibleMsgIds[id] = version
  saveHidden(entry)
}

/** What the versions say: what is loaded, what is unread, and which marks still hold. */
export function countMessages(entry: IMDigest, update: DigestUpdate): void {
  const { sessionVersion } = entry
  entry.maxVersion = Math.min(entry.maxVersion, sessionVersion)
  entry.readedVersion = Math.min(entry.readedVersion, sessionVersion)
  entry.contactReadedVersion = Math.min(entry.contactReadedVersion, sessionVersion)
  const { readedVersion, minVersion, maxVersion } = entry

  entry.offlineNum = sessionVersion - (maxVersion || readedVersion)
  const loaded = update.msgNum === undefined ? maxVersion - minVersion + 1 : (numberIn(update.msgNum) ?? 0)
  entry.msgNum = maxVersion || minVersion ? loaded : 0

  countRevoked(entry, numberIn(update.revokeVersion))
  countUnread(entry)
  if (entry.atVersion <= readedVersion || entry.atVersion === update.revokeVersion) entry.atVersion = 0
  if (entry.followVersion <= readedVersion) entry.followVersion = 0
}

/** A message that was read before it was taken back must not count against a later one. */
function countRevoked(entry: IMDigest, version = 0): void {
  const { revokedVersions, readedVersion, sessionVersion } = entry
  if (version > readedVersion && version <= sessionVersion && !revokedVersions.has(version)) {
    revokedVersions.add(version)
    entry.revokedCount++
  }
  for (const revoked of revokedVersions) {
    if (revoked > readedVersion) continue
    revokedVersions.delete(revoked)
    entry.revokedCount--
  }
  entry.revokedCount = Math.max(0, Math.min(entry.revokedCount, sessionVersion - readedVersion))
}

function countUnread(entry: IMDigest): void {
  const { sessionVersion, readedVersion, revokedCount, revokedVersions } = entry
  const hidden = Object.values(entry.unreadNotVisibleMsgIds)
  if (sessionVersion === readedVersion && hidden.length) {
    entry.unreadNotVisibleMsgIds = {}
    saveHidden(entry)
  }
  const unseen = hidden.filter(version => version > readedVersion && !revokedVersions.has(version))
  entry.unreadNum = Math.max(0, sessionVersion - readedVersion - revokedCount - unseen.length)
}
