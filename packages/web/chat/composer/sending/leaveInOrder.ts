import { logger } from '#common/logger'
import { isEmpty } from '#web/message/writing/content'
import type { EditorOperation } from '#web/message/writing/records'
import { type Outgoing, deliver } from './deliver'

/** What the editor gave up: its content, and the same with pictures that are still being prepared for it. */
export interface Taken {
  content: readonly EditorOperation[]
  late?: Promise<readonly EditorOperation[]>
  giveBack?: (outgoing: Outgoing) => unknown
}

/** By conversation: the last text that waits for pictures. */
const waiting = new Map<string, Promise<void>>()

const fail = (error: unknown) => void logger.error({ message: '发送图片失败', extra: { error } })

/**
 * Texts leave at once. One whose pictures are still being prepared leaves with them, and holds back those that were
 * sent after it in the same conversation. No failure holds up the next one.
 */
export function leaveInOrder(outgoing: Outgoing, { content, late, giveBack }: Taken): void {
  const { id } = outgoing.conversation
  const before = waiting.get(id)
  if (!late && !before) return deliver({ ...outgoing, content }, giveBack)
  const left = Promise.all([late?.catch(fail), before])
    .then(([found]) => {
      if (waiting.get(id) === left) waiting.delete(id)
      const whole = found ?? content
      // of what was no picture after all, nothing may be left
      if (!isEmpty(whole)) deliver({ ...outgoing, content: whole }, giveBack)
    })
    .catch(fail)
  waiting.set(id, left)
}
