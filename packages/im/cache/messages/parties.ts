/*
 * Turns the ids in an update into the cached people, groups and accounts of a message, and derives
 * from them its conversation and whether it was received. The receiver is read before the sender,
 * because readSender picks the opposite from received and to. readSelfChat compares from and to,
 * so it has an effect only once readParties has set both.
 */
import { isClaw, isTenantAssistant } from '#common/ids'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import type { IMRoster } from '../rosters/roster'
import type { MessageUpdate, Peer } from '../types'
import type { IMMessage } from './message'

type Sender = NonNullable<MessageUpdate['from']>

/** Assistants and claws are accounts, and no people. */
const isMachine = (id: string) => isTenantAssistant(id) || isClaw(id)

const ownPhone = () => KWIMCache.getDevicerManager().updateCache({ id: 'mobile' })

interface Directory<Party> {
  get(id: string): Party | undefined
  updateCache(update: { id: string }): Party | undefined
}

/** A message brings its parties up to date: a card that is old, or did not come, is asked for then. */
function partyOf<Party extends object>(directory: Directory<Party>, id = '') {
  const known = directory.get(id)
  return known && !KWIMCache.isDue(known) ? known : directory.updateCache({ id })
}

const personOf = (id?: string) => partyOf(KWIMCache.getRosterManager(), id)

/** Who wrote to whom, and in which conversation. Once known, that stays. */
export function readParties(message: IMMessage, { to, from, resource }: MessageUpdate): void {
  if (!message.to && to) {
    message.to = personOf(to)
    if (to === KWIMCache.chat.getUserID()) message.received = true
  }
  // A known sender stays, except while from and to are the same object, as in the chat with
  // oneself.
  if (from && (!message.from || message.from === message.to)) readSender(message, from)
  const { opposite, dateline } = message
  // Only moves forward: with 200 noted, a message of 150 loaded from history leaves 200.
  if (opposite && 'lastMessageDateline' in opposite && opposite.lastMessageDateline < dateline) {
    opposite.lastMessageDateline = dateline
  }
  if (message.data.contentType === MESSAGE_CONTENT_TYPE.REVOCATION) {
    // A revokeUser read with the sender takes precedence; otherwise the author counts as the one
    // who took it back.
    message.revoker ??= message.fromRoster ?? (message.from as IMRoster | undefined)
  }
  message.resource = resource || message.resource
}

function readSender(message: IMMessage, from: Sender): void {
  if (message.type === CHAT_TYPE.GROUP_CHAT || message.type === CHAT_TYPE.PUB_ACCOUNT) {
    return readRoomSender(message, from)
  }
  const id = typeof from === 'string' ? from : from.roster
  message.type = CHAT_TYPE.CHAT
  message.isAssistant = id === 'mobile'
  message.from = message.isAssistant ? ownPhone() : personOf(id)
  // For user 1001, both 1002 → 1001 and 1001 → 1002 give 1002. What comes from the phone belongs
  // to its receiver.
  message.opposite = message.received && !message.isAssistant ? message.from : message.to
}

function readRoomSender(message: IMMessage, from: Sender): void {
  const { room, roster, revokeUser } = typeof from === 'string' ? { room: from } : from
  const isGroup = message.type === CHAT_TYPE.GROUP_CHAT
  const rooms = isGroup ? KWIMCache.getGroupManager() : KWIMCache.getPubAccountManager()
  // The room is the opposite in both directions; the person who wrote goes to fromRoster.
  message.from = message.opposite = partyOf<Peer>(rooms, room)
  if (roster && (isGroup || !isMachine(roster))) {
    message.fromRoster = personOf(roster)
    // Undoes what readParties set when to is also the user, so this has to run after it.
    if (roster === KWIMCache.chat.getUserID()) message.received = false
  }
  if (revokeUser) message.revoker = personOf(revokeUser)
}

/** In the chat with oneself, what another kind of device sent has arrived from there. */
export function readSelfChat(message: IMMessage): void {
  const me = KWIMCache.chat.getUserID()
  if (message.from?.id !== me || message.to?.id !== me) return
  const isElsewhere = message.resource && !KWIMCache.getConfig().isCommonPlatform(message.resource)
  message.isAssistant = true
  // Overwrites the true that readParties set because the user is the receiver. Without a resource
  // the message counts as sent from here.
  message.received = Boolean(isElsewhere)
  if (isElsewhere) message.from = ownPhone()
}
