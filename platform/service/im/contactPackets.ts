/*
 * Builds the table that maps an opcode to the handler of its packets. Handlers take the member
 * from the device's session, not from the packet, check the packet's fields as they read them, and
 * answer through the hub. Friendships are left to `friendships`; stars are written to the database
 * here.
 */
import type { Database } from 'better-sqlite3'
import { OPCODE } from '#im/client/opcode'
import { isFields } from '../http/call'
import type { Messaging } from './index'
import type { PacketHandlers } from './packets'

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

/** Presences, friends, starred contacts and public accounts, as far as they travel over the connection. */
export function contactPackets(
  database: Database,
  { messenger, accounts, friendships }: Messaging,
): PacketHandlers {
  const { addresses, hub } = messenger
  // Starring twice leaves one row, yet the member is told each time, whether or not a row has
  // changed.
  const star = (member: string, jid: string, on: boolean) => {
    database
      .prepare(
        on
          ? `INSERT OR IGNORE INTO conversationSetting (member, kind, jid) VALUES (?, 'favorite', ?)`
          : `DELETE FROM conversationSetting WHERE member = ? AND kind = 'favorite' AND jid = ?`,
      )
      .run(member, jid)
    hub.tell(member, OPCODE.FAVORITED_ROSTERT.RECV, {
      favoritedRosterItem: { jid, subscription: on ? 'favorite' : 'none' },
      to: addresses.user(member),
    })
  }

  return new Map([
    [
      OPCODE.PRESENCE.SEND,
      (device, { id, type, to, attributes }) => {
        const address = text(to)
        if (!address) return
        if (type === 'collect') return star(device.member, address, true)
        if (addresses.typeOf(address) === 'pubaccount') {
          // The answer's type is the request's with a "d" added: "subscribe" comes back as
          // "subscribed". Nothing is stored for it.
          return hub.send(device, OPCODE.PRESENCE.RECV, {
            id,
            type: `${text(type)}d`,
            from: address,
            to: device.jid,
          })
        }
        // From here on the address is not a public account's; types other than the two below are
        // ignored.
        const other = addresses.id(address)
        const remark = isFields(attributes) ? text(attributes.rosterRemark) : ''
        if (type === 'subscribe') friendships.ask(device.member, other, remark)
        if (type === 'subscribed') friendships.agree(device.member, other)
      },
    ],
    [
      OPCODE.FAVORITED_ROSTERT.SEND,
      (device, { favoritedRosterItem: item }) => {
        // Whatever is not "remove" sets the star, a missing subscription included.
        if (isFields(item)) star(device.member, text(item.jid), item.subscription !== 'remove')
      },
    ],
    [
      OPCODE.UPDATE_ROSTER.SEND,
      (device, { id, item }) => {
        const { jid, name, subscription } = isFields(item) ? item : {}
        const other = addresses.id(text(jid))
        if (subscription === 'remove') friendships.remove(device.member, other)
        else if (other) friendships.rename(device.member, other, text(name))
        // The device gets this answer whichever branch ran, even when neither did.
        hub.send(device, OPCODE.UPDATE_ROSTER.RECV, { id, to: device.jid })
      },
    ],
    [
      OPCODE.PUBACCOUNT_LIST.SEND,
      (device, { id }) =>
        hub.send(device, OPCODE.PUBACCOUNT_LIST.RECV, { id, items: accounts.all().map(accounts.record) }),
    ],
    [
      OPCODE.QUERY_PUBACCOUNT.SEND,
      (device, packet) => {
        // An empty or missing search matches every account.
        const found = accounts.all().filter(({ name }) => name.includes(text(packet.search)))
        // `total` counts all matches, not the page: with 45 matches, start 40 and no size, the
        // items are the last 5 and the total is 45. A size of 0 also means 20.
        const start = Number(packet.start) || 0
        const items = found.slice(start, start + (Number(packet.size) || 20)).map(accounts.record)
        hub.send(device, OPCODE.QUERY_PUBACCOUNT.RECV, { id: packet.id, start, total: found.length, items })
      },
    ],
  ])
}
