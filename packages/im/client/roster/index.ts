/*
 * Turns incoming roster and presence packets into calls of four hooks, and gathers the roster
 * operations into one object. The monitor registers a handler for each kind of packet; every
 * handler replaces addresses by ids before it calls a hook. Hooks are looked up on `chat` when a
 * packet arrives, so the ones that `initCallback.roster` assigned last are the ones called.
 */
import { STATUS } from '../constants'
import { JumpPacket } from '../frame'
import { OPCODE } from '../opcode'
import type { KWIMChat } from '../types'
import { isStringAndNotEmpty } from '../valueChecks'
import { type RosterEntry, contacts } from './contacts'
import { rosterList } from './rosterList'
import { vCards } from './vcards'

export type { RosterEntry } from './contacts'
export type { VCard } from './vcards'

/** Whether and how a user can be reached on one device. */
export interface PresenceReport {
  from: string
  resource: string | null
  type?: string
  show?: string
  status?: string
}

/** A contact was starred, or is no longer. */
export interface StarChange {
  to: string
  favoritedRosterItem: RosterEntry
  [field: string]: unknown
}

interface WirePresence {
  from: string
  type?: string
  show?: string
  status?: string
  attributes?: { rosterRemark?: string }
}

const ignore = () => {}

export function createRosterManager(chat: KWIMChat) {
  const jidUtil = chat.getJIDUtil()
  const idOf = (address: unknown) => jidUtil.getID(address) ?? ''

  function readPresence({ from, type, show, status }: WirePresence): PresenceReport {
    // An address ending in "/pc" gives the resource "pc", which tells the devices of one user
    // apart.
    const report = { from: idOf(from), resource: jidUtil.getResource(from), type }
    // Being unavailable outweighs the rest of the packet: show "chat" with status "x" is still
    // reported as "unavailable" in both fields.
    if (type === STATUS.UNAVAILABLE) return { ...report, show: type, status: type }
    // `show` is passed on only beside a status that is not empty. Otherwise both fields fall back
    // to STATUS.CHAT.
    return isStringAndNotEmpty(status)
      ? { ...report, show, status }
      : { ...report, show: STATUS.CHAT, status: STATUS.CHAT }
  }

  chat.setBackhander({
    monitor: {
      rosterMonitor() {
        const connection = chat.getConnection()
        connection.registerHandler<StarChange>(OPCODE.FAVORITED_ROSTERT.KEY, change => {
          const item = change.favoritedRosterItem
          chat.onRosterFavorited({
            ...change,
            to: idOf(change.to),
            favoritedRosterItem: { ...item, id: idOf(item.jid) },
          })
        })
        connection.registerHandler<{ item?: RosterEntry }>(OPCODE.UPDATE_ROSTER.KEY, ({ item }) => {
          // A packet without an item has no contact to report and calls no hook.
          if (item) chat.onRosterUpdated({ ...item, id: idOf(item.jid) })
        })
        connection.registerHandler<WirePresence>(OPCODE.PRESENCE.KEY, presence => {
          const { from, type, attributes } = presence
          // A presence without a type means that the user is there. Every type but "unavailable"
          // is about a subscription and goes to the other hook.
          if (type && type !== STATUS.UNAVAILABLE) {
            chat.onSubscribe({ from: idOf(from), type, rosterRemark: attributes?.rosterRemark })
          } else chat.onPresence(readPresence(presence))
        })
      },
    },
    initCallback: {
      roster({
        onPresence = ignore,
        onSubscribe = ignore,
        onRosterUpdated = ignore,
        onRosterFavorited = ignore,
      }) {
        // All four are replaced together, so a second call that leaves a hook out sets it back to
        // `ignore`.
        Object.assign(chat, { onPresence, onSubscribe, onRosterUpdated, onRosterFavorited })
      },
    },
  })

  return {
    ...contacts(chat),
    ...rosterList(chat),
    ...vCards(chat),
    /** What others see of the user. Without anything to say it only tells that the user is there. */
    setPresence({ show, status }: { show?: string; status?: string } = {}): void {
      // The check ignores case but the value is sent as given: "Away" passes and stays "Away",
      // while "busy" is no key of STATUS and is dropped.
      const isKnown = show !== undefined && Object.hasOwn(STATUS, show.toUpperCase())
      // Spreading `false` adds no field. An empty status is still sent, because only undefined
      // leaves it out.
      const content = { ...(isKnown && { show }), ...(status !== undefined && { status }) }
      chat.getConnection().send(new JumpPacket(content, OPCODE.PRESENCE.SEND))
    },
  }
}

export type RosterManager = ReturnType<typeof createRosterManager>
