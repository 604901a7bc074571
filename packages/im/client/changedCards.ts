import type { WireMessage } from './types'

/**
 * A card comes again under its id when it has changed. An answer that was on its way then holds what it said before,
 * and would take it back: its newer words go into the answer.
 */
export function changedCards() {
  /** Message → what it says now, for each question whose answer is on its way. */
  const questions = new Set<Map<string, unknown>>()

  return {
    note({ id, content }: WireMessage): void {
      if (id) for (const newer of questions) newer.set(id, content)
    },

    /** The answer, and what puts the newer words into its messages. */
    async during<Answer>(answer: Promise<Answer>) {
      const newer = new Map<string, unknown>()
      function renew(message: WireMessage): WireMessage {
        const id = message.id || message.packetId || ''
        return newer.has(id) ? { ...message, content: newer.get(id) } : message
      }
      questions.add(newer)
      try {
        return [await answer, renew] as const
      } finally {
        questions.delete(newer)
      }
    },
  }
}

export type ChangedCards = ReturnType<typeof changedCards>
