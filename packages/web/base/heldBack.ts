import { logger } from '#common/logger'

/** Names no text: it may be somebody's. */
const nameOf = (element: EventTarget | null | undefined) =>
  element instanceof Element ? [element.localName, ...element.classList].join('.') : undefined

/**
 * For a press or key that did not do what lay there, or had the focus: when somebody says that a button did nothing, the
 * log tells.
 */
export function noteHeldBack({ type, target }: Event, other?: Element | null): void {
  logger.debug({
    message: other ? '操作已转到原来的位置' : '操作未执行',
    extra: { type, target: nameOf(target), other: nameOf(other) },
  })
}
