import type { IMMessage } from '#im/cache/messages/message'
import { previewLine } from '#im/cache/messages/sending/previewLine'

/** Who says what, for whoever chooses to whom it is sent on. */
export const sentText = (...messages: readonly IMMessage[]): string =>
  messages.map(message => previewLine(message)).join('\n')
