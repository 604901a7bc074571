/*
 * Reads and changes the user's contacts over two routes. Changes leave as packets on the
 * connection: `tell` sends one without listening for an answer, while `remove` and `update` are
 * packet operations that answer the caller's callbacks. Presence details and the list of starred
 * contacts are read over HTTP. The methods that take an id check it first and return silently when
 * it is unusable, so in that case not even `error` is called.
 */
import { recordsIn } from '#common/json'
import { FAVORITE_TYPE, PRESENCE_TYPE, TYPE } from '../constants'
import { JumpPacket } from '../frame'
import { OPCODE, type Opcode } from '../opcode'
import { imService } from '../requests/imService'
import { operation } from '../requests/operation'
import { type PacketCallbacks, packetOperation } from '../requests/packetOperation'
import type { KWIMChat } from '../types'
import { isStringAndNotEmpty } from '../valueChecks'

const NS_ROSTER = 'jabber:iq:roster'

/** A contact as the service describes it. */
export interface RosterEntry {
  id?: string
  jid?: string
  name?: string
  /** In the list of starred contacts: whether it is one. */
  subscription?: string
  [field: string]: unknown
}

interface RosterReply {
  to?: string
  code?: number
  [field: string]: unknown
}

interface ChangedContact {
  id: string
  name?: string
  groups?: string[]
}

/** Requests and changes of contacts. Those without callbacks are answered by a push, if at all. */
export function contacts(chat: KWIMChat) {
  const { http, own, withToken } = imService(chat)
  const jidUtil = chat.getJIDUtil()
  const addressOf = (id: string) => jidUtil.buildUserJID(jidUtil.getNode(id))

  // No reply handler is passed on, so what is sent this way can report neither success nor failure
  // to its caller.
  const tell = ({ SEND }: Opcode, content: object) => chat.getConnection().send(new JumpPacket(content, SEND))
  const star = (item: object) =>
    tell(OPCODE.FAVORITED_ROSTERT, { favoritedRosterItem: item, from: chat.getUserFullJID() })

  const remove = packetOperation(chat, {
    kind: OPCODE.UPDATE_ROSTER,
    content: ({ id }: { id: string }) => ({
      type: TYPE.SET,
      ns: NS_ROSTER,
      item: { jid: addressOf(id), subscription: 'remove' },
    }),
    // The reply says nothing about whom it concerns, so the id comes from the options: a bare {}
    // still gives "2".
    read: (_: RosterReply, { id }) => id,
  })

  const update = packetOperation(chat, {
    kind: OPCODE.UPDATE_ROSTER,
    // Only missing groups become an empty list. Empty names are dropped: ["", "同事"] is sent as
    // ["同事"].
    content: ({ roster: { id, name, groups = [] } }: { roster: ChangedContact }) => ({
      item: { jid: addressOf(id), name, groups: groups.filter(Boolean) },
    }),
    // The spread comes first, so that the id replaces the full address in `to`.
    read: (reply: RosterReply) => ({ ...reply, to: jidUtil.getID(reply.to) }),
  })

  const readPresence = operation(({ username }: { username: string[] }) => {
    // The whole list travels as JSON text in one query value, username=["2"], and the body stays
    // empty.
    const query = withToken({ username: JSON.stringify(username) })
    return http.post<{ userid: string; presence: { available: 0 | 1 }[] }[]>(
      own`presence/detail`,
      undefined,
      query,
    )
  })

  return {
    /** Asks a user to become a contact, under a name of one's own. */
    addRosterItem(id: string, remark?: string): void {
      if (!isStringAndNotEmpty(id)) return
      const attributes = remark ? { attributes: { rosterRemark: remark } } : {}
      tell(OPCODE.PRESENCE, { type: PRESENCE_TYPE.SUBSCRIBE, to: addressOf(id), ...attributes })
    },
    approveSubscribe(id: string): void {
      if (isStringAndNotEmpty(id)) {
        tell(OPCODE.PRESENCE, { type: PRESENCE_TYPE.SUBSCRIBED, to: addressOf(id) })
      }
    },
    /** Stars a contact, or takes the star away. */
    favoriteRoster(id: string, type?: string): void {
      if (!isStringAndNotEmpty(id)) return
      const jid = addressOf(id)
      // The two directions use different packets: a star is removed by a roster item, but given by
      // a presence. Any type other than REMOVE, also none, gives the star.
      if (type === FAVORITE_TYPE.REMOVE) star({ jid, subscription: FAVORITE_TYPE.REMOVE })
      else tell(OPCODE.PRESENCE, { type: PRESENCE_TYPE.COLLECT, to: jid })
    },
    updateFavoriteRoster(id: string, name: string): void {
      if (!isStringAndNotEmpty(id) || typeof name !== 'string') return
      star({ jid: addressOf(id), name, subscription: FAVORITE_TYPE.FAVORITE })
    },
    deleteRosterItem(options: { id: string } & PacketCallbacks<string>): void {
      if (isStringAndNotEmpty(options.id)) remove(options)
    },
    updateRosterItem(options: Parameters<typeof update>[0]): void {
      // The `?.` lets options without a roster end here quietly instead of throwing at the caller.
      if (isStringAndNotEmpty(options.roster?.id)) update(options)
    },
    /** Who of these users is online. */
    getRostersPresence(options: Parameters<typeof readPresence>[0]): void {
      if (Array.isArray(options.username)) readPresence(options)
    },
    getFavoriteRosterList: operation(async () => {
      const { items } = await http.get<{ items?: RosterEntry[] | null }>(own`favoritedRosters`, withToken())
      // The id is set after the spread, so it wins over one in the record, and it is "" when the
      // address yields none.
      return recordsIn(items).map(item => ({ ...item, id: jidUtil.getID(item.jid) ?? '' }))
    }),
  }
}
