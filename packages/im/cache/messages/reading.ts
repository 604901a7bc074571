import type { ChatType } from '#im/client'
import { KWIMCache } from '../cache'
import { currentSession } from '../session'
import { readFigures } from './history/figures'
import type { IMMessage } from './message'
import type { UrgentRead } from './records'

/** The receipt for a digital assistant follows the other one after a moment. */
const PAUSE = 300
/** Nobody answers a receipt. It has arrived when the link outlives it by more than a dead one needs to be found out. */
const IN_DOUBT = 35_000

type Receipt = Parameters<typeof KWIMCache.chat.sendReadedReceiptsPacket>[0]

interface Told {
  receipt: Receipt
  /** Of what the user's own digital assistant wrote. */
  isOwn?: boolean
}

const send = ({ receipt, isOwn }: Told) =>
  isOwn
    ? KWIMCache.chat.sendMyChatBotReadedReceiptsPacket(receipt)
    : KWIMCache.chat.sendReadedReceiptsPacket(receipt)

const receiptOf = ({ id, type, sessionVersion }: IMMessage, to: string) => ({
  id,
  to,
  type: type as ChatType,
  sessionVersion,
})

const listOf = (conversationId: string) => KWIMCache.getMessageManager().listOf(conversationId)

/** The newest message that somebody else wrote and that can be reported as read. */
const getLastReceivedValid = (conversationId: string): IMMessage | undefined =>
  listOf(conversationId)
    .getAll()
    .findLast(
      ({ id, received, sessionVersion, data, isAssistant }) =>
        id && received && sessionVersion && (data.receipt || isAssistant),
    )

/** The newest message, when the user's own digital assistant wrote it. */
function getLastMyChatBotMsg(conversationId: string): IMMessage | undefined {
  const last = listOf(conversationId).getLast()
  return last && !last.received && last.data.digiAgent ? last : undefined
}

/** What the user has read, and who has read the user's messages. */
export function reading() {
  /** Conversation → what was last reported of it. Screens ask whenever they are drawn, and nothing is told twice. */
  const reported = new Map<string, string>()
  /** Receipts that have not left, or may have gone into a dead link: the last of each kind and conversation. */
  const untold = new Map<string, () => void>()
  /** Those of them that outlive the client. */
  const kept = new Set<string>()

  function tell(key: string, told: Told): void {
    // a function of its own for each attempt: the time of an earlier one does not count for it
    const attempt = () => tell(key, told)
    untold.set(key, attempt)
    const member = KWIMCache.chat.getUserNode()
    if (!KWIMCache.isOnline()) {
      kept.add(key)
      return void KWIMCache.kept.put('receipt', member, key, told)
    }
    send(told)
    KWIMCache.clock.after(IN_DOUBT, () => {
      if (!KWIMCache.isOnline() || untold.get(key) !== attempt) return
      untold.delete(key)
      if (kept.delete(key)) void KWIMCache.kept.remove('receipt', member, key)
    })
  }

  function report(conversationId: string, message: IMMessage, readedVersion: number): void {
    const { clock, database } = KWIMCache
    const digests = KWIMCache.getDigestManager()
    const ownAssistants = getLastMyChatBotMsg(conversationId)
    const news = `${readedVersion} ${ownAssistants?.id}`
    const entry = digests.getConversation(conversationId)
    const isKnown = !entry || entry.readedVersion >= readedVersion
    if (isKnown && reported.get(conversationId) === news) return
    reported.set(conversationId, news)

    const { sessionVersion, data } = message
    const receipt = data.receipt ?? receiptOf(message, conversationId)
    tell(conversationId, { receipt })
    if (ownAssistants) {
      const own = { receipt: receiptOf(ownAssistants, conversationId), isOwn: true }
      clock.after(PAUSE, () => tell(`${conversationId} own`, own))
    }
    void database.message.updateMessgeState({ oppositeId: conversationId, sessionVersion })
    digests.updateCache({ id: conversationId, message, sessionVersion: readedVersion, readedVersion })
    void database.digest.updateReadVersion({ readedVersion, room: conversationId })
  }

  function markRead(conversationId: string, readedVersion: number): void {
    for (const message of listOf(conversationId).getAll()) {
      if (message.readed || message.sessionVersion > readedVersion) continue
      message.readed = true
      KWIMCache.changed(message)
    }
  }

  return {
    reported,
    untold,
    getLastReceivedValid,
    getLastMyChatBotMsg,

    /** The messages of a conversation that is on the screen now: the user reads them. */
    renderMessageList(conversationId: string, status?: string): IMMessage[] {
      const messages = KWIMCache.getMessageManager()
      const last = getLastReceivedValid(conversationId)
      if (last) {
        const entry = KWIMCache.getDigestManager().getConversation(conversationId)
        const readedVersion = Math.max(last.sessionVersion, entry?.sessionVersion ?? 0)
        report(conversationId, last, readedVersion)
        markRead(conversationId, readedVersion)
      }
      messages.updateRemoveMessage(conversationId)
      return messages.getMessageList(conversationId, status)
    },

    /** The connection is there again. */
    sendUntoldReceipts(): void {
      for (const tellAgain of untold.values()) tellAgain()
    },

    /** What was read before the client ended, and nobody could be told. */
    async takeKeptReceipts(): Promise<void> {
      const isCurrent = currentSession()
      const stored = await KWIMCache.kept.all<Told | { urgent: UrgentRead }>(
        'receipt',
        KWIMCache.chat.getUserNode(),
      )
      if (!isCurrent()) return
      for (const [key, told] of stored) {
        if ('urgent' in told) {
          KWIMCache.getMessageManager().confirmUrgentRead(told.urgent)
          continue
        }
        kept.add(key)
        if (!untold.has(key)) tell(key, told)
      }
    },

    /** Asks again who has read the messages of the open conversation, since its members have changed. */
    syncMessageReadStatus(conversationId: string): void {
      const digests = KWIMCache.getDigestManager()
      const entry = digests.getConversation(conversationId)
      if (digests.currentId !== conversationId || !entry || !listOf(conversationId).length) return
      KWIMCache.chat.getMessageStatRead({
        id: conversationId,
        startVersion: Math.max(entry.minVersion - 1, 0),
        endVersion: entry.maxVersion,
        success: readFigures(),
      })
    },
  }
}
