import { type Fields, fieldsOf, fromJson, isRecord, textOf } from '#common/json'
import type { SentMessage } from '#im/client'
import type { StoredMessage } from '#im/database'
import { KWIMCache } from '../cache'
import { SEND_STATE } from '../config/vocabulary'
import { currentSession } from '../session'
import type { MessageUpdate } from '../types'
import type { IMMessage } from './message'

const { UPLOADSTART, UPLOADDONE, UPLOADERROR, SENDERROR } = SEND_STATE
const uploading: unknown[] = [UPLOADSTART, UPLOADDONE, UPLOADERROR]

/** Those of them that have arrived all the same, and the ones after which they were written. */
async function storedRows(updates: ReadonlyMap<string, Fields>): Promise<StoredMessage[]> {
  const above = [...updates.values()].map(({ after }) => textOf(after)).filter(Boolean)
  const ids = [...new Set([...updates.keys(), ...above])]
  return (ids.length && (await KWIMCache.database.message.getMessageByIds({ ids }))) || []
}

/** Where an own message was written. */
const placeOf = ({ from, to }: Fields) => textOf(fieldsOf(from).room) || textOf(to)

/** Own messages lie on the disk from their handing over until the service has accepted them. */
export function unsentMessages() {
  const kept = new Set<string>()
  /** Long texts that are being uploaded, by whoever is signed in. They show when they leave. */
  const written = new Map<string, () => boolean>()
  const owner = () => KWIMCache.chat.getUserNode()

  function forgetUnsent(id: string): void {
    if (kept.delete(id)) drop(id)
  }

  function drop(id: string): void {
    void KWIMCache.kept.remove('message', owner(), id)
    void KWIMCache.kept.remove('upload', owner(), id)
  }

  function keep(id: string, update: (MessageUpdate & { after?: string }) | SentMessage): void {
    kept.add(id)
    void KWIMCache.kept.put('message', owner(), id, JSON.stringify(update))
  }

  return {
    forgetUnsent,

    /** Nobody can send to the conversation any longer. */
    async forgetUnsentOf(conversationId: string): Promise<void> {
      const messages = KWIMCache.getMessageManager()
      const shown = messages.listOf(conversationId).filter(({ temped }) => temped)
      for (const { id } of shown) messages.removeCache(id)
      for (const [id, text] of await KWIMCache.kept.all<string>('message', owner())) {
        if (placeOf(fieldsOf(fromJson(text))) === conversationId) drop(id)
      }
    },

    /** A long text is on its way for a while before it is shown. */
    keepWritten(message: SentMessage): void {
      written.set(message.id, currentSession())
      keep(message.id, message)
    },

    keepUnsent({ id, received, temped, opposite }: IMMessage, update: MessageUpdate): void {
      if (received) return
      written.delete(id)
      if (!temped) return forgetUnsent(id)
      // what tells of a step on its way is no whole message
      if (!update.data || !update.from) return
      const before = opposite && KWIMCache.getMessageManager().listOf(opposite.id).getPrev(id)
      keep(id, { ...update, after: before?.id })
    },

    /** What did not leave before the client ended waits for the user: nothing leaves by itself. */
    async showUnsent(): Promise<void> {
      const isCurrent = currentSession()
      const stored = await KWIMCache.kept.all<string>('message', owner())
      if (!isCurrent()) return
      const messages = KWIMCache.getMessageManager()
      const groups = KWIMCache.getGroupManager()
      const waiting = new Map<string, Fields>()
      for (const [id, text] of stored) {
        const update = fromJson(text)
        if (!isRecord(update) || groups.isLeft(placeOf(update))) continue
        if (!messages.get(id) && !written.get(id)?.()) waiting.set(id, update)
      }
      const rows = await storedRows(waiting)
      if (!isCurrent()) return
      for (const { id, sessionVersion } of rows) if (sessionVersion && waiting.delete(id)) drop(id)
      const times = new Map(rows.map(({ id, dateline }) => [id, dateline]))
      const last = new Map<string, number>()

      /** Below what it was written after, whose time is the service's by now, and in the order of writing. */
      function show(id: string): void {
        const update = waiting.get(id)
        waiting.delete(id)
        if (!update || messages.get(id)) return
        const after = textOf(update.after)
        show(after)
        const above = messages.get(after)?.dateline ?? times.get(after) ?? 0
        const place = placeOf(update)
        const dateline = Math.max(Number(update.dateline) || 0, above + 1, (last.get(place) ?? 0) + 1)
        last.set(place, dateline)
        const sendState = uploading.includes(update.sendState) ? UPLOADERROR : SENDERROR
        kept.add(id)
        messages.updateCache({ ...update, id, dateline, sendState, temped: true })
      }
      const byTime = ([, one]: [string, Fields], [, other]: [string, Fields]) =>
        Number(one.dateline) - Number(other.dateline)
      for (const [id] of [...waiting].sort(byTime)) show(id)
      // in a long list nobody would see the mark where the last message has left the conversation
      const digests = KWIMCache.getDigestManager()
      for (const [id, unsentTime] of last) {
        const type = digests.getConversation(id)?.type
        if (type) digests.updateCache({ id, type, unsentTime })
      }
    },
  }
}
