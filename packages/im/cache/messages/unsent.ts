import { fromJson, isRecord } from '#common/json'
import type { SentMessage } from '#im/client'
import { KWIMCache } from '../cache'
import { SEND_STATE } from '../config/vocabulary'
import { currentSession } from '../session'
import type { MessageUpdate } from '../types'
import type { IMMessage } from './message'

const { UPLOADSTART, UPLOADDONE, UPLOADERROR, SENDERROR } = SEND_STATE
const uploading: unknown[] = [UPLOADSTART, UPLOADDONE, UPLOADERROR]

/** Own messages lie on the disk from their handing over until the service has accepted them. */
export function unsentMessages() {
  const kept = new Set<string>()
  /** Long texts that are being uploaded, by whoever is signed in. They show when they leave. */
  const written = new Map<string, () => boolean>()
  const owner = () => KWIMCache.chat.getUserNode()

  function forgetUnsent(id: string): void {
    if (!kept.delete(id)) return
    void KWIMCache.kept.remove('message', owner(), id)
    void KWIMCache.kept.remove('upload', owner(), id)
  }

  function keep(id: string, update: MessageUpdate | SentMessage): void {
    kept.add(id)
    void KWIMCache.kept.put('message', owner(), id, JSON.stringify(update))
  }

  return {
    forgetUnsent,

    /** A long text is on its way for a while before it is shown. */
    keepWritten(message: SentMessage): void {
      written.set(message.id, currentSession())
      keep(message.id, message)
    },

    keepUnsent({ id, received, temped }: IMMessage, update: MessageUpdate): void {
      if (received) return
      written.delete(id)
      if (!temped) return forgetUnsent(id)
      // what tells of a step on its way is no whole message
      if (update.data && update.from) keep(id, update)
    },

    /** What did not leave before the client ended waits for the user: nothing leaves by itself. */
    async showUnsent(): Promise<void> {
      const isCurrent = currentSession()
      const stored = await KWIMCache.kept.all<string>('message', owner())
      if (!isCurrent()) return
      const messages = KWIMCache.getMessageManager()
      for (const [id, text] of stored) {
        const update = fromJson(text)
        if (!isRecord(update) || messages.get(id) || written.get(id)?.()) continue
        kept.add(id)
        const sendState = uploading.includes(update.sendState) ? UPLOADERROR : SENDERROR
        messages.updateCache({ ...update, id, sendState, temped: true })
      }
    },
  }
}
