import { logger } from '#common/logger'

/** Names no text: it may be somebody's. */
const nameOf = (element: EventTarget | null | undefined) =>
  element instanceof Element ? [element.localName, ...element.classList].join('.') : undefined

/** By the clock of events. Two rules may keep the same press. */
let toldAt = -Infinity

/**
 * For a press or key that does not do what lies there, or has the focus: when somebody says that a button did nothing,
 * the debug log tells.
 */
export function noteHeldBack({ type, target, timeStamp }: Event, other?: Element | null): void {
  if (timeStamp === toldAt) return
  toldAt = timeStamp
  logger.debug({
    message: other ? '操作已转到原来的位置' : '操作未执行',
    extra: { type, target: nameOf(target), other: nameOf(other) },
  })
}
