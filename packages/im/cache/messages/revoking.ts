import { BaseList, type Callbacks, CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { storeRevokedPreview } from '../digests/revocations'
import { addressOf } from './addressOf'
import type { IMMessage } from './message'
import { type Origin, cachedOrigin } from './origins'

interface OpenWindow {
  id: string
  now: number
  /** When the message can be taken back no longer. */
  expiration: number
}

type Revocation = { id: string } & Callbacks<IMMessage>

const { REVOCATION } = MESSAGE_CONTENT_TYPE

/** Longer timers than about 24 days end at once. */
const LONGEST_WAIT = 24 * 60 * 60 * 1000

function offer(message: IMMessage, isRevoke: boolean): void {
  if (message.isRevoke === isRevoke) return
  message.isRevoke = isRevoke
  KWIMCache.changed(message)
  KWIMCache.onRevokeStatedChanged(message)
}

/** What is stored becomes the notice, too. What was put off for later would still show its words. */
export function storeRevocation(id: string, revoker: string): void {
  void KWIMCache.database.message.storeRevocation({ id, revoker })
  storeRevokedPreview(id)
  const messages = KWIMCache.getMessageManager()
  messages.finishLaterMessage({ token: KWIMCache.getAccessToken() ?? '', id: messages.getLaterEvent(id) })
}

const managers = ['owner', 'admin']

/**
 * Whether a member may take back a message of the conversation that he names: one of his own, or any of a group that he
 * manages. Nothing where only the service knows: of a large group not all members are known here.
 */
export function mayRevoke(
  { conversationId, type, writer }: Origin,
  named: string,
  revoker: string,
): boolean | undefined {
  if (conversationId !== named) return false
  if (revoker === writer || revoker === KWIMCache.chat.getUserID()) return true
  if (type !== CHAT_TYPE.GROUP_CHAT) return type === CHAT_TYPE.PUB_ACCOUNT && revoker === conversationId
  const affiliation = KWIMCache.getGroupManager().get(conversationId)?.getAffiliation(revoker)
  return managers.includes(affiliation ?? '') || undefined
}

/** Asks the service whether a message of a group was taken back. */
export const isTakenBack = (id: string, groupId: string): Promise<boolean> =>
  new Promise(answer => {
    const request = { chatId: addressOf(groupId, CHAT_TYPE.GROUP_CHAT), packetIds: [id] }
    KWIMCache.getMessageManager().getUpdateMessages([request], updates =>
      answer(
        Object.values(updates)
          .flat()
          .some(message => message?.id === id && message.data.contentType === REVOCATION),
      ),
    )
  })

/** Messages are taken back by their writer for a while, and by the owner of a group at any time. */
export function revoking() {
  /** The first to expire stands first. */
  const revokingList = new BaseList<OpenWindow>()
  let stopTimer = () => {}
  /** Message → who has taken it back, and where. An answer that was on its way then still holds the message itself. */
  const takenBack = new Map<string, { revoker: string; conversationId: string }>()

  function close(message: IMMessage): void {
    offer(message, false)
    if (!revokingList.get(message.id)) return
    revokingList.remove(message.id)
    updateRevokingTask()
  }

  /** One timer serves all messages: it waits for the first that can be taken back no longer. */
  function updateRevokingTask(): void {
    stopTimer()
    for (;;) {
      const next = revokingList.getFirst()
      if (!next) return
      const message = KWIMCache.getMessageManager().get(next.id)
      const rest = next.expiration - KWIMCache.getMessageManager().serviceNow()
      if (message && rest > 0) {
        stopTimer = KWIMCache.clock.after(Math.min(rest, LONGEST_WAIT), updateRevokingTask)
        return
      }
      revokingList.remove(next.id)
      if (message) offer(message, false)
    }
  }

  type Outcome = Required<Pick<Callbacks<{ id: string }>, 'success' | 'error'>>

  function revoke({ id, success, error }: Revocation, ask: (message: IMMessage, outcome: Outcome) => void) {
    const message = KWIMCache.getMessageManager().get(id)
    if (!message?.opposite) return error?.()
    ask(message, {
      success() {
        const notice = updateRevokeMessage(id) ?? message
        success?.(notice)
        storeRevocation(id, KWIMCache.chat.getUserNode())
      },
      error() {
        close(message)
        error?.(message)
      },
    })
  }

  /**
   * Turns a cached message into the notice that somebody, by default the user, has taken it back. Of one that is not
   * cached yet, `conversationId` says where it is.
   */
  function updateRevokeMessage(
    id: string,
    revoker = KWIMCache.chat.getUserID(),
    conversationId?: string,
  ): IMMessage | undefined {
    const messages = KWIMCache.getMessageManager()
    const message = messages.get(id)
    const place = conversationId ?? message?.opposite?.id
    if (place) takenBack.set(id, { revoker, conversationId: place })
    if (!message) return
    KWIMCache.getFileManager().removeCache(id)
    messages.forgetFile(message)
    message.data.contentType = REVOCATION
    return messages.updateCache({ id, revoker: KWIMCache.getRosterManager().updateCache({ id: revoker }) })
  }

  return {
    revokingList,
    updateRevokingTask,
    updateRevokeMessage,
    takenBack,

    /** A message that was taken back before, here and in the local table, where the client has just put it. */
    async keepTakenBack(id: string): Promise<void> {
      const origin = cachedOrigin(id)
      const { revoker, conversationId } = takenBack.get(id) ?? {}
      if (!origin || !revoker || !conversationId) return
      takenBack.delete(id)
      const isAllowed = mayRevoke(origin, conversationId, revoker)
      if (!(isAllowed ?? (await isTakenBack(id, conversationId)))) return
      updateRevokeMessage(id, revoker)
      storeRevocation(id, revoker + KWIMCache.chat.getAppkey())
    },

    /** Offers to take the message back as long as that is possible. */
    updateRevokeState(id: string): void {
      const message = KWIMCache.getMessageManager().get(id)
      if (!message || message.temped) return
      if (message.received || message.type !== CHAT_TYPE.CHAT) {
        message.isRevoke ||= message.type === CHAT_TYPE.GROUP_CHAT
        return
      }
      const now = KWIMCache.getMessageManager().serviceNow()
      const expiration = message.dateline + message.getRevokeInterval()
      if (message.revoker || expiration <= now) return close(message)
      offer(message, true)
      revokingList.setInOrder(id, { id, now, expiration }, (one, other) => one.expiration - other.expiration)
      updateRevokingTask()
    },

    revokeMessage(revocation: Revocation): void {
      revoke(revocation, ({ id, opposite, type }, outcome) =>
        KWIMCache.chat.revokeMessage({ id, to: opposite!.id, type, ...outcome }),
      )
    },

    /** In groups, where the owner takes back what others wrote. */
    revokeMessageByOther(revocation: Revocation): void {
      const message = KWIMCache.getMessageManager().get(revocation.id)
      if (message?.type !== CHAT_TYPE.GROUP_CHAT) return revocation.error?.()
      revoke(revocation, ({ id, opposite, fromRoster }, outcome) =>
        KWIMCache.chat.revokeMessageByOther({
          id,
          to: opposite!.id,
          sender: fromRoster?.id ?? '',
          ...outcome,
        }),
      )
    },
  }
}
