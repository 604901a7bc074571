import type { IMMessage } from '#im/cache/messages/message'
import { isThere } from '#im/cache/messages/sending/merging'
import { previewLine } from '#im/cache/messages/sending/previewLine'

/** Who says what, for whoever chooses to whom it is sent on. */
export const sentText = (...messages: readonly IMMessage[]): string =>
  messages
    .filter(isThere)
    .map(message => previewLine(message))
    .join('\n')
