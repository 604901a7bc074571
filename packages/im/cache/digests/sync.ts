/*
 * Compares how far conversations have come here and at the service, and fetches what is missing.
 * Versions are asked for one conversation at a time (`askVersion`) or in slices after a sign-in,
 * and both ways end in `catchUp`, which pulls the messages and then updates the cache and the
 * database. Answers can arrive after the user has changed or the conversation has gone, so the
 * session is noted before a version is asked for and the entry is looked up again afterwards.
 * Separately, group messages that are not meant for the user are found and kept out of the unread
 * count.
 */
import { recordsIn } from '#common/json'
import { logger } from '#common/logger'
import { type ChatType, ask } from '#im/client'
import type { DigestVersions } from '#im/client/digestManager'
import { slicesOf } from '#im/database/slices'
import { KWIMCache } from '../cache'
import type { Digest } from '../types'
import { endAssumption } from './counters'
import { IMFoldDigest } from './foldDigest'
import { persist } from '../persist'
import { missingMessages } from './missingMessages'
import type { DigestSync, VersionSummary } from './records'
import { currentSession } from '../session'

/** So many conversations are compared with the service at a sign-in, the newest ones. */
const COMPARED = 500
/**
 * The most addresses in one question, so 150 conversations take two: 100 and 50.
 */
const ADDRESSES = 100

const FAILED = '获取摘要版本号失败'

/** A conversation under the address by which the service knows it. */
function addressed(entry: Digest): [address: string, entry: Digest][] {
  const { id, type } = entry
  const jidUtil = KWIMCache.chat.getJIDUtil()
  // An id that cannot be turned into an address costs its own conversation alone. Thrown further,
  // the error would end the comparison for the others as well.
  try {
    const address =
      type === 'digitalAiAssistantDigest'
        ? jidUtil.getNode(id)
        : jidUtil.buildConversationJID(id, type as ChatType)
    return [[address, entry]]
  } catch {
    logger.error({ message: '摘要ID解析失败, 请检查ID格式是否正确', extra: { id, type } })
    // The empty list makes `flatMap` drop the entry.
    return []
  }
}

/** Pulls what is missing of a conversation, and takes over how far it has come and its newest message. */
export function catchUp(summary: VersionSummary): void {
  const digests = KWIMCache.getDigestManager()
  void digests.offlineMessages(summary, false, newest => {
    // The user may have taken the conversation off the list meanwhile.
    if (!digests.get(summary.id)) return
    if (newest) logger.info({ message: '有消息更新', extra: { digestId: summary.id, msgId: newest.id } })
    // Without a newest message the field is left out altogether, so the update says nothing about
    // the last message.
    const update = newest ? { ...summary, lastMessage: newest } : summary
    digests.updateCache(update)
    const { digest } = KWIMCache.database
    // Looked up after the update, so it includes what was read or written while the pull was
    // running.
    const entry = digests.getConversation(summary.id)
    // The entry's own versions count only if its read state is expressly not an assumption;
    // otherwise the service's do. With the entry at version 5 and the summary at 4, just the read
    // version is stored, since the row already belongs to the newer message.
    const { sessionVersion, readedVersion } = entry?.isReadAssumed === false ? entry : summary
    // a newer message has left its row meanwhile
    if (sessionVersion > summary.sessionVersion)
      void digest.updateReadVersion({ room: summary.id, readedVersion })
    else void digest.updateDigestInfo({ ...update, readedVersion })
  })
}

/** Asks how far a conversation has come, and pulls what is missing. */
export function askVersion(
  id: string,
  type: string,
  take: { mobileFocus?: number } = {},
  tell?: () => void,
): void {
  const digests = KWIMCache.getDigestManager()
  // Taken before the question goes out, so that it stands for the user who asked and not for the
  // one signed in when the answer comes.
  const isCurrent = currentSession()
  digests.getDigestVersion({
    type,
    oppositeId: id,
    success(version) {
      if (!version || !isCurrent()) return
      const { readVersion: readedVersion, sessionVersion } = version
      const summary = { id, type, readedVersion, sessionVersion }
      endAssumption(digests.getConversation(id))
      // The versions show in the list at once, ahead of the messages. `take` goes into the cache
      // here but is not part of the summary that `catchUp` stores later.
      digests.updateCache({ ...summary, ...take })
      catchUp(summary)
      // Runs when the pull has been started, not when it is finished, and not at all if there was
      // no version or an error.
      tell?.()
    },
    error: err => logger.error({ message: '获取摘要version失败', extra: { err } }),
  })
}

/** Keeps the stored messages in step with the service. */
export function digestSync(): DigestSync {
  const offlineMessages = missingMessages()

  async function getVersionsByBatch({ localDigestIds = [] }: { localDigestIds?: string[] }) {
    // Without addresses the result is undefined and not an empty set of versions, so callers have
    // to check for it.
    if (!localDigestIds.length) return
    const jidUtil = KWIMCache.chat.getJIDUtil()
    let requestError = false
    const answers = await Promise.all(
      slicesOf(localDigestIds, ADDRESSES).map(async ids => {
        // The error is caught within its slice; otherwise `Promise.all` would reject and the
        // answers of the other slices would be lost.
        try {
          return Object.entries(await ask(KWIMCache.chat.getDigestVersion, { ids }))
        } catch (err) {
          // Tells the caller that a conversation without a version may belong to a failed slice
          // and is not necessarily unknown to the service.
          requestError = true
          logger.error({ message: FAILED, extra: { err, ids } })
          return []
        }
      }),
    )
    // The service answers by address, but the result is keyed by conversation id.
    const versions = answers.flat().map(([address, version]) => [jidUtil.getID(address), version] as const)
    return { versions: Object.fromEntries(versions) as DigestVersions, requestError }
  }

  return {
    offlineMessages,
    getVersionsByBatch,

    getDigestVersion({ oppositeId, type, success, error }) {
      if (!oppositeId || !type) return error?.()
      const address = KWIMCache.chat.getJIDUtil().buildConversationJID(oppositeId, type as ChatType)
      KWIMCache.chat.getDigestVersion({
        ids: [address],
        // Passes undefined if the service did not name the address, so `success` alone does not
        // mean that there is a version.
        success: (versions: DigestVersions) => success?.(versions[address]),
        error,
      })
    },

    /** Conversations may have changed without being in the service's list of changes. */
    async checkloclaDigestIsNeedUpdate({ remoteExistDigestIds = [] }) {
      // Those the service has named use up part of the limit: after 498 of them, two more are
      // compared, and from 500 on none.
      const left = COMPARED - remoteExistDigestIds.length
      if (left <= 0) return
      const known = new Set([...remoteExistDigestIds, 'notify_app', 'notify_alarm', 'todo_digest'])
      // Sorting comes before the cut, so the newest ones get the places. Addresses are built after
      // it, so an unreadable id uses up its place.
      const compared = KWIMCache.getDigestManager()
        .filter(entry => !(entry instanceof IMFoldDigest) && !known.has(entry.id))
        .toSorted((one, other) => other.dateline - one.dateline)
        .slice(0, left)
        .flatMap(addressed)
      const isCurrent = currentSession()
      const answer = await getVersionsByBatch({ localDigestIds: compared.map(([address]) => address) })
      // Stops as well when no version came back at all, in which case nothing is logged for the
      // single conversations.
      if (!isCurrent() || !answer || !Object.keys(answer.versions).length) return
      for (const [address, { id, type }] of compared) {
        // Goes through `getID` just as the keys of the answer did, so both sides agree even where
        // the address is not built like the others.
        const version = answer.versions[KWIMCache.chat.getJIDUtil().getID(address) ?? '']
        if (version) {
          const { readVersion: readedVersion, sessionVersion } = version
          // Unlike in `askVersion`, the cache is not touched before the pull calls back, so the
          // row keeps its old versions until then.
          catchUp({ id, type, readedVersion, sessionVersion })
        } else if (!answer.requestError) {
          logger.info({ message: '服务端未返回对应摘要数据', extra: { baseId: id } })
        }
      }
    },

    requestDigestVisible({ list }) {
      if (!list.length) return
      const { chat, database } = KWIMCache
      // The random part gives each request a name of its own, so that two lists asked for at the
      // same time are not taken for one.
      persist(`getGroupMsgVisibles ${crypto.randomUUID()}`, chat.getGroupMsgVisibles, {
        list,
        success(groups) {
          const digests = KWIMCache.getDigestManager()
          const me = chat.getUserID()
          for (const [address, messages] of Object.entries(groups ?? {})) {
            const id = chat.getJIDUtil().getID(address) ?? ''
            // The ids may come as numbers, hence `String`. A message without a list of readers is
            // not for the user.
            const isForMe = (visibles: unknown) =>
              Array.isArray(visibles) && visibles.map(String).includes(me)
            const hidden = recordsIn(messages).filter(({ visibles }) => !isForMe(visibles))
            const found = Object.fromEntries(
              hidden.map(({ packetId, sessionVersion }) => [packetId, sessionVersion]),
            )
            const entry = digests.getConversation(id)
            // Updates an existing entry only, so a late answer cannot bring a removed group back
            // into the list.
            if (entry) digests.updateCache({ id, unreadNotVisibleMsgIds: found, type: 'groupchat' })
            // Read after the update, so ids the entry already had are stored along with the new
            // ones. For a group without an entry, the ids just found are stored alone.
            const { unreadNotVisibleMsgIds = found } = entry ?? {}
            void database.digest.updateDigestUnreadNotVisibleMsgIds({ room: id, unreadNotVisibleMsgIds })
          }
        },
        error: err => logger.error({ message: '获取摘要消息可见性失败', extra: { err } }),
      })
    },
  }
}
