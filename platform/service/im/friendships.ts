import type { Database } from 'better-sqlite3'
import { OPCODE } from '#im/client/opcode'
import type { Device } from './hub'
import type { Messenger } from './messenger'

export const friendshipTables = `
CREATE TABLE IF NOT EXISTS contact (
  member TEXT NOT NULL,
  other TEXT NOT NULL,
  subscription TEXT NOT NULL DEFAULT 'none',
  ask INTEGER NOT NULL DEFAULT 0,
  recv INTEGER NOT NULL DEFAULT 0,
  remark TEXT NOT NULL DEFAULT '',
  name TEXT NOT NULL DEFAULT '',
  unheard TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (member, other)
);
`

/** What the other one is to a member. Who is nothing any more stays until the member has heard of it. */
interface Contact {
  member: string
  other: string
  subscription: 'none' | 'both'
  ask: number
  recv: number
  /** With which the other one asked. */
  remark: string
  /** That the member has given the other one. */
  name: string
  /** What has happened while the member was away. */
  unheard: '' | 'subscribe' | 'subscribed' | 'removed'
}

type State = Pick<Contact, 'subscription' | 'ask' | 'recv'>
const strangers: State = { subscription: 'none', ask: 0, recv: 0 }
const friends: State = { subscription: 'both', ask: 0, recv: 0 }

/** Who asked whom to be a friend, and who has agreed. */
export class Friendships {
  constructor(
    private readonly database: Database,
    private readonly messenger: Messenger,
    private readonly nameOf: (member: string) => string | undefined,
  ) {}

  private find = (member: string, other: string): Contact =>
    this.database
      .prepare<[string, string], Contact>('SELECT * FROM contact WHERE member = ? AND other = ?')
      .get(member, other) ?? { member, other, ...strangers, remark: '', name: '', unheard: '' }

  private keep(contact: Contact): void {
    this.database
      .prepare(
        `INSERT OR REPLACE INTO contact (member, other, subscription, ask, recv, remark, name, unheard)
         VALUES (@member, @other, @subscription, @ask, @recv, @remark, @name, @unheard)`,
      )
      .run(contact)
  }

  private item = ({ other, name, subscription, ask, recv, remark }: Contact) => ({
    jid: this.messenger.addresses.user(other),
    name: name || this.nameOf(other),
    subscription,
    ask,
    recv,
    ...(recv && remark && { rosterRemark: remark }),
  })

  areFriends = (member: string, other: string): boolean => this.find(member, other).subscription === 'both'

  friendsOf = (member: string): string[] =>
    this.database
      .prepare<[string], string>(
        `SELECT other FROM contact WHERE member = ? AND subscription = 'both' ORDER BY rowid`,
      )
      .pluck()
      .all(member)

  /** Friends and open requests, the newest last. */
  list = (member: string) =>
    this.database
      .prepare<[string], Contact>(
        `SELECT * FROM contact WHERE member = ? AND (subscription = 'both' OR ask OR recv) ORDER BY rowid`,
      )
      .all(member)
      .map(this.item)

  /** All devices of the member hear of it, or the next one that comes. */
  private change(member: string, other: string, change: Partial<Contact>): void {
    const contact: Contact = { ...this.find(member, other), unheard: '', ...change }
    const { hub } = this.messenger
    const isAway = !hub.isOnline(member)
    this.keep({ ...contact, unheard: isAway ? contact.unheard : '' })
    for (const device of hub.of(member)) this.tell(device, contact)
  }

  private tell(device: Device, contact: Contact): void {
    const { hub, addresses } = this.messenger
    const { other, remark, unheard: type } = contact
    if (type === 'subscribe' || type === 'subscribed') {
      const attributes = type === 'subscribe' && remark ? { rosterRemark: remark } : undefined
      const ends = { from: addresses.user(other), to: addresses.user(device.member) }
      hub.send(device, OPCODE.PRESENCE.RECV, { type, ...ends, attributes })
    }
    hub.send(device, OPCODE.UPDATE_ROSTER.RECV, { item: this.item(contact), to: device.jid })
  }

  /** What has happened while the member was away. */
  welcome = (device: Device): void => {
    const missed = this.database
      .prepare<[string], Contact>(`SELECT * FROM contact WHERE member = ? AND unheard <> ''`)
      .all(device.member)
    for (const contact of missed) {
      this.tell(device, contact)
      this.keep({ ...contact, unheard: '' })
    }
  }

  /** For the sample company: an open request that the one who is asked has heard of. */
  leaveAsked(member: string, other: string, remark: string): void {
    this.keep({ ...this.find(member, other), ...strangers, ask: 1 })
    this.keep({ ...this.find(other, member), ...strangers, recv: 1, remark })
  }

  /** For the sample company: nobody need hear of it. */
  befriend(member: string, other: string): void {
    for (const [one, two] of [
      [member, other],
      [other, member],
    ] as const) {
      this.keep({ ...this.find(one, two), ...friends })
    }
  }

  /** Two who ask each other agree. */
  ask(member: string, other: string, remark: string): void {
    const { subscription, recv } = this.find(member, other)
    if (member === other || subscription === 'both' || this.nameOf(other) === undefined) return
    if (recv) return this.agree(member, other)
    this.change(member, other, { ...strangers, ask: 1 })
    this.change(other, member, { ...strangers, recv: 1, remark, unheard: 'subscribe' })
  }

  /** Nobody becomes a friend who has not asked. */
  agree(member: string, other: string): void {
    if (!this.find(member, other).recv) return
    this.change(member, other, friends)
    this.change(other, member, { ...friends, unheard: 'subscribed' })
  }

  remove(member: string, other: string): void {
    const { subscription, ask, recv } = this.find(member, other)
    if (subscription === 'none' && !ask && !recv) return
    this.change(member, other, { ...strangers, name: '' })
    this.change(other, member, { ...strangers, name: '', unheard: 'removed' })
  }

  rename = (member: string, other: string, name: string): void => this.change(member, other, { name })
}
