import { shallowReactive } from 'vue'

/** By id: how many menus and questions are open about the message. */
const pointed = shallowReactive(new Map<string, number>())

/** Whether the row says that what is open is about it. */
export const isPointed = (id: string): boolean => pointed.has(id)

/** Marks the messages until the answer is called. */
export function pointAt(messages: readonly { id: string }[]): () => void {
  const change = (by: number) => {
    for (const { id } of messages) {
      const count = (pointed.get(id) ?? 0) + by
      if (count > 0) pointed.set(id, count)
      else pointed.delete(id)
    }
  }
  change(1)
  return () => change(-1)
}
