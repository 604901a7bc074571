import type { MessageRecord } from '../message'

/** Messages of one conversation, one a second, each with its number in its text. */
export const conversation = (oppositeId: string, count: number, given: Partial<MessageRecord> = {}) =>
  Array.from({ length: count }, (_, index) => {
    const sessionVersion = index + 1
    const text = `${oppositeId} 第${sessionVersion}条`
    return {
      id: `${oppositeId}-${sessionVersion}`,
      type: 'groupchat',
      oppositeId,
      contentType: 2,
      content: JSON.stringify({ content: text }),
      matchText: text,
      sender: '1002',
      sessionVersion,
      ts: sessionVersion * 1000,
      ...given,
    }
  })
