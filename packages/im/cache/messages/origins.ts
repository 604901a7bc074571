import { authorOf } from '#common/ids'
import { CHAT_TYPE, type ParsedMessage } from '#im/client'
import type { StoredMessage } from '#im/database'
import { KWIMCache } from '../cache'

/** Where a message stands, and who wrote it. */
export interface Origin {
  conversationId: string
  type?: string
  writer: string
}

/** Those of a chat record are cached outside of any conversation. */
export function cachedOrigin(id: string): Origin | undefined {
  const messages = KWIMCache.getMessageManager()
  const { opposite, type, from, fromRoster, isAssistant } = messages.get(id) ?? {}
  if (!opposite || !messages.messageList.get(opposite.id)?.get(id)) return
  const writer = isAssistant ? KWIMCache.chat.getUserID() : ((fromRoster ?? from)?.id ?? '')
  return { conversationId: opposite.id, type, writer }
}

export const storedOrigin = ({ oppositeId, type, senderId, sender }: StoredMessage): Origin => ({
  conversationId: oppositeId,
  type,
  writer: KWIMCache.chat.getJIDUtil().getID(senderId || sender) ?? '',
})

/** Of messages that are cached or stored. */
export async function originsOf(ids: string[]): Promise<Map<string, Origin>> {
  const unknown = ids.filter(id => !cachedOrigin(id))
  const rows = unknown.length ? await KWIMCache.database.message.getMessageByIds({ ids: unknown }) : undefined
  const stored = new Map(rows?.map(row => [row.id, storedOrigin(row)]))
  return new Map(
    ids.flatMap(id => {
      const origin = cachedOrigin(id) ?? stored.get(id)
      return origin ? [[id, origin]] : []
    }),
  )
}

/** Whoever sends a message gives it its id: that of another one does not make it this one. */
export function isAnother(message: ParsedMessage, conversationId: string): boolean {
  const origin = cachedOrigin(message.id)
  if (!origin || !conversationId) return false
  const isSameWriter = origin.type === CHAT_TYPE.PUB_ACCOUNT || origin.writer === authorOf(message)
  return origin.conversationId !== conversationId || !isSameWriter
}
