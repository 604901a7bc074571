/*
 * Keeps the state of urgent messages in step between service, database, cache and page. Incoming
 * entries become rows, and those that concern the user also lead to a request for the messages.
 * When messages are loaded, their rows are attached to them and the readers of the user's own
 * demands are asked for. Reading a conversation goes through confirmUrgentRead, which notes the
 * time in `urgentRead`; entries processed afterwards are compared with it, so a late answer cannot
 * make a read message urgent again. That map belongs to one call of urgentMessages, so all users
 * must share its result.
 */
import { fromJson } from '#common/json'
import { logger } from '#common/logger'
import type { ChatType, WireMessage } from '#im/client'
import { KWIMCache } from '../cache'
import { persist } from '../persist'
import { addressOf } from './addressOf'
import { IMMessage } from './message'
import type { UrgentUpdate } from './parts/urgentInfo'
import type { UpdateRequest, UrgentEntry, UrgentMessages } from './records'

/** The service tells who has read so many of the user's demands at once. */
const ASKED_AT_ONCE = 100

const URGENT = 1

/**
 * Lists are stored as JSON text: '["1002"]' becomes a list with one member. Where fromJson yields
 * nothing, the text itself is kept.
 */
const listIn = (text: string) => (fromJson(text) ?? text) as string[] | string

/** What others urge the user to read: one request for each conversation. */
function requestsFor(entries: readonly UrgentEntry[]): UpdateRequest[] {
  const requests = new Map<string, UpdateRequest & { unread: number }>()
  for (const { chatId, packetId, unread = 0 } of entries) {
    const request = requests.get(chatId) ?? { chatId, packetIds: [], msgType: URGENT, unread: 0 }
    request.packetIds.push(packetId)
    // The largest number, not the sum: entries with 2 and 0 in one conversation ask with 2.
    request.unread = Math.max(request.unread, unread)
    requests.set(chatId, request)
  }
  return [...requests.values()]
}

/** Messages that somebody is urged to read: by the user ("ding"), or the user by others ("beding"). */
export function urgentMessages(): UrgentMessages {
  /** Message → when the user has read it. The service may have answered before it knew, and it may be urged again. */
  const urgentRead = new Map<string, number>()
  // With a reading at 5000, an urge at 4000 or 5000 stays read, while one at 6000 removes the mark
  // and counts as unread. Without a `dingTs` the comparison is false, so an existing mark stays.
  function isStillUnread({ packetId, dingTs }: UrgentEntry): boolean {
    if (Number(dingTs) > (urgentRead.get(packetId) ?? 0)) urgentRead.delete(packetId)
    return !urgentRead.has(packetId)
  }

  // Splits the address of a conversation into the id and type under which the rows are later
  // found.
  function rowsOf(entries: readonly UrgentEntry[], flag: 'ding' | 'beding') {
    const addresses = KWIMCache.chat.getJIDUtil()
    return entries.map(({ chatId, packetId: id, unread: unreadNum, dingTs: urgentTs }) => ({
      id,
      oppositeId: addresses.getID(chatId) ?? '',
      type: addresses.getChatTypeByJid(chatId),
      flag,
      unreadNum,
      urgentTs,
    }))
  }

  const operations: UrgentMessages = {
    urgentRead,

    async processUrgentInfo({ dingMsg = [], bedingMsg: given = [] }, callback) {
      // A read entry is copied with 0 unread rather than left out, so its row is still stored and
      // its message still asked for.
      const bedingMsg = given.map(entry => (isStillUnread(entry) ? entry : { ...entry, unread: 0 }))
      const rows = [...rowsOf(dingMsg, 'ding'), ...rowsOf(bedingMsg, 'beding')]
      // The rows are stored first, so they are there when the messages arrive. If storing fails,
      // nothing is asked for.
      await KWIMCache.database.urgent.insertUrgent(rows)
      const requests = requestsFor(bedingMsg)
      if (requests.length) KWIMCache.getMessageManager().getUpdateMessages(requests, callback, URGENT)
    },

    async filterUrgentMsg(ids) {
      const rows = (await KWIMCache.database.urgent.queryUrgentByIds(ids)) ?? []
      for (const row of rows) {
        // the user may look at another conversation by now
        if (!KWIMCache.getMessageManager().get(row.id)) continue
        const lists = { readList: listIn(row.readList), unreadList: listIn(row.unreadList) }
        // The parsed lists come last, to replace the row's text fields of the same names.
        const urgentInfo = { ...(row as UrgentUpdate), ...lists }
        KWIMCache.getMessageManager().updateCache({ id: row.id, urgentInfo })
      }
      const own = rows.filter(({ flag }) => flag === 'ding').map(({ id }) => id)
      if (own.length) operations.getUrgentMessageReadState({ dingPackets: own.slice(0, ASKED_AT_ONCE) })
    },

    urgentMessage({ reqParams, success, error }) {
      const { type, chatId } = reqParams
      if (!type || !chatId) return
      // Shared by a refused urge and a failed request; both are logged and reach the caller as an
      // error.
      const fail = (message: string, reason: unknown) => {
        logger.error({ message, extra: { id: reqParams.packetId, reason } })
        error?.(reason)
      }
      KWIMCache.chat.urgentMessage({
        ...reqParams,
        chatId: addressOf(chatId, type),
        success(answer) {
          // An answer alone does not mean success; its `result` decides.
          if (answer.result !== 'success') return fail('消息加急失败 result', answer)
          logger.info({ message: '消息加急成功', extra: { id: reqParams.packetId } })
          success?.(answer)
        },
        error: err => fail('消息加急失败 err', err),
      })
    },

    async markUrgentMessageRead({ type, chatId, success }) {
      if (!type || !chatId) return
      const rows = (await KWIMCache.database.urgent.queryDigestUrgent({ oppositeId: chatId })) ?? []
      const ids = rows.map(({ id }) => id)
      // With nothing urgent stored, no request is made and `success` is not called.
      if (ids.length) operations.confirmUrgentRead({ type, chatId, ids }, success)
    },

    confirmUrgentRead(read, success) {
      const { type, chatId, ids } = read
      const { callbacks: page, chat, database, kept } = KWIMCache
      // Putting and removing use the same member and key, so a later success drops the receipt
      // that an earlier failure kept.
      const [member, key] = [chat.getUserNode(), `urgent ${chatId}`]
      // Marked before the request goes out, so that entries arriving meanwhile are already
      // compared. The time is the service's, not that of the local clock, because it is held
      // against `dingTs`.
      for (const id of ids) urgentRead.set(id, KWIMCache.getMessageManager().serviceNow())
      // the card would stand before the very chat for as long as the service is away
      page.onUrgentBedingRead?.({ type: 'beDingRead', packetIds: ids })
      persist(`markUrgentMessageRead ${chatId}`, chat.markUrgentMessageRead, {
        chatId: addressOf(chatId, type),
        dingPackets: ids,
        // The order matters: first the rows still read are set to 0, then the remaining ones are
        // looked up, then the version is reset, and last the caller is told. Failures of the
        // database are swallowed, so the caller is told all the same.
        async success(answer) {
          logger.info({ message: '消息加急已读成功', extra: { chatId } })
          void kept.remove('receipt', member, key)
          // he may have been urged again while the service was away
          const stillRead = ids.filter(id => urgentRead.has(id))
          // whoever hears of the change counts what is stored
          await database.urgent.updateReadNum({ ids: stillRead, unreadNum: 0 }).catch(() => {})
          const left = await database.urgent.queryDigestUrgent({ oppositeId: chatId }).catch(() => undefined)
          // The version is kept while anything urgent is left, such as a message urged again
          // since. A failed lookup counts as nothing left.
          if (!left?.length) KWIMCache.getDigestManager().getConversation(chatId)?.resetUrgentVersion(0)
          success?.(answer)
        },
        error(err) {
          // Keeps the whole reading, ids included, so that it can be confirmed again later.
          void kept.put('receipt', member, key, { urgent: read })
          logger.error({ message: '消息加急已读失败 err', extra: { err } })
        },
      })
    },

    getUrgentMessageReadState({ dingPackets, success, error }) {
      const addresses = KWIMCache.chat.getJIDUtil()
      // A missing list counts as empty, and members without an id are dropped.
      const idsOf = (members: string[] = []) => members.flatMap(member => addresses.getID(member) ?? [])
      const readersOf = (id: string) => KWIMCache.getMessageManager().get(id)?.urgentInfo?.readList ?? []
      // Readers known at the time of asking, copied into sets. If A was known before and B was
      // added meanwhile, an answer without readers leaves B alone: A may have been urged again,
      // but B is newer than the answer.
      const before = new Map(dingPackets.map(id => [id, new Set(readersOf(id))]))
      KWIMCache.chat.getUrgentMessageReadState({
        dingPackets,
        success(answer) {
          const rows = (answer.list ?? []).map(({ packetId: id, unread, read }) => {
            const message = KWIMCache.getMessageManager().get(id)
            // somebody may have read it while the answer was on its way
            const since = readersOf(id).filter(member => !before.get(id)?.has(member))
            const readers = new Set([...idsOf(read), ...since])
            const readList = [...readers]
            // Whoever is in both lists counts as a reader.
            const unreadList = idsOf(unread).filter(member => !readers.has(member))
            if (message?.urgentInfo) message.build({ urgentInfo: { id, unreadList, readList } })
            return { id, unreadList, readList, unreadNum: unreadList.length }
          })
          // Nobody waits for this write, so `success` may run before the rows are stored. Messages
          // that are not cached get their rows too.
          void KWIMCache.database.urgent.updateUrgent(rows)
          success?.(answer)
        },
        error(err) {
          logger.error({ message: '查询加急消息已读未读人员失败 err: ', extra: { err } })
          error?.()
        },
      })
    },

    async getUrgents() {
      const rows = await KWIMCache.database.urgent.queryAllUrgent()
      const messages = rows.flatMap(row => {
        const { content, contentType, oppositeId, sender, senderId, unreadNum } = row
        // A row without content has no message to show and is left out.
        if (!content || !contentType) return []
        const packet = { ...row, mucid: oppositeId, sender: sender || senderId } as WireMessage
        const parsed = KWIMCache.chat.parseMessageBody(packet, row.type as ChatType)
        // Built for the caller and not put into the cache. No unread number, or 0, means read.
        return parsed ? { message: new IMMessage(parsed), isRead: !unreadNum } : []
      })
      const those = (read: boolean) =>
        messages.filter(({ isRead }) => isRead === read).map(({ message }) => message)
      return { read: those(true), unread: those(false) }
    },

    getUrgentCount: async () => (await KWIMCache.database.urgent.queryCount())?.count ?? 0,
  }
  return operations
}
