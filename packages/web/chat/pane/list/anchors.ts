import type { IMMessage } from '#im/cache/messages/message'

/** A message by its version, by its id, or by both. */
export interface MessagePlace {
  sessionVersion?: unknown
  messageId?: string
}

/** Versions come out of addresses and cards as well: what is none counts as 0. */
export function toSessionVersion(value: unknown): number {
  const version = Number(value)
  return Number.isFinite(version) && version > 0 ? version : 0
}

/** What it takes to show a message: loading its part of the conversation, scrolling to it, or both. */
export function planSessionAnchor({
  sessionVersion,
  messageId,
  hasRenderedMessage,
}: MessagePlace & { hasRenderedMessage?: boolean }) {
  const version = toSessionVersion(sessionVersion)
  return {
    sessionVersion: version,
    shouldLoad: version > 0 && !(messageId && hasRenderedMessage),
    shouldAnchor: version > 0 && Boolean(messageId),
  }
}

/** The message with the id, else the first one of the version. */
export function findAnchorMessageId(
  list: readonly Pick<IMMessage, 'id' | 'sessionVersion'>[],
  { sessionVersion, messageId }: MessagePlace,
): string {
  if (messageId && list.some(({ id }) => id === messageId)) return messageId
  const version = toSessionVersion(sessionVersion)
  return (version && list.find(message => toSessionVersion(message.sessionVersion) === version)?.id) || ''
}

type Measured = Pick<Element, 'getBoundingClientRect'> | null | undefined

/** Whether some of the element lies inside the container's rectangle. */
export function isVisibleIn(container: Measured, element: Measured): boolean {
  if (!container || !element) return false
  const [outer, inner] = [container.getBoundingClientRect(), element.getBoundingClientRect()]
  return (
    inner.bottom > outer.top &&
    inner.top < outer.bottom &&
    inner.right > outer.left &&
    inner.left < outer.right
  )
}
