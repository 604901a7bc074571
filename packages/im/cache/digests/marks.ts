/*
 * Settles who is named beside a conversation's newest message: its author in a group, the person
 * it answers and whoever took it back. The entry's message and sessionVersion must be set before
 * readMarks runs, since both decide which names hold.
 */
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import type { IMRoster } from '../rosters/roster'
import type { DigestUpdate } from '../types'
import type { IMDigest } from './digest'

const { REVOCATION } = MESSAGE_CONTENT_TYPE

/** Who did something to the newest message. Holds only for that version. */
export interface Doer {
  id: string
  sessionVersion: number
  roster?: IMRoster
  sender?: IMRoster
}

const rosterOf = (id: string) => KWIMCache.getRosterManager().updateCache({ id })

function doerOf(given: DigestUpdate['revoker']): Doer | undefined {
  if (!given?.id || !given.sessionVersion) return
  const { id, sessionVersion, sender } = given
  return { id, sessionVersion, roster: rosterOf(id), ...(sender && { sender: rosterOf(sender) }) }
}

/** Who wrote the newest message, whom it answers, and who took it back. */
export function readMarks(entry: IMDigest, update: DigestUpdate): void {
  const { message, sessionVersion } = entry
  // With the entry at version 8, a doer kept from version 7 becomes undefined here, so no name
  // outlives its message.
  const current = (doer?: Doer) => (doer?.sessionVersion === sessionVersion ? doer : undefined)

  entry.revoker = current(doerOf(update.revoker) ?? entry.revoker)
  // A message already marked as revoked, with its revoker, is skipped, so it isn't announced as
  // changed again.
  if (message && entry.revoker && (message.data.contentType !== REVOCATION || !message.revoker)) {
    message.revoker = entry.revoker.roster
    message.data.contentType = REVOCATION
    KWIMCache.changed(message)
  }

  const author = message?.type === CHAT_TYPE.GROUP_CHAT ? message.fromRoster : undefined
  const talker = author && author.id !== KWIMCache.chat.getUserID() ? author : undefined
  const answered = message?.reply?.from
  const doerNow = (roster?: IMRoster) =>
    roster && { id: roster.id, sessionVersion: message!.sessionVersion, roster }
  // The message itself is asked first, then the update, then what the entry held.
  entry.talker = current(doerNow(talker) ?? doerOf(update.talker) ?? entry.talker)
  entry.replyer = current(doerNow(answered) ?? doerOf(update.replyer) ?? entry.replyer)
}
