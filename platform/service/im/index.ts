/*
 * Builds the objects of messaging over one database and one clock and hands out those that the
 * rest of the service uses. The stores come first, then the messenger with its hub, then whatever
 * sends through the messenger. The order matters, because constructors receive finished objects;
 * the one reference that points forward is wrapped in a function.
 */
import type { DeploymentSettings } from '#constant/deploymentSettings'
import type { Database } from 'better-sqlite3'
import type { People } from '../account/people'
import { digitalColleague } from '../company/robots'
import { Library } from '../library/library'
import { Summaries } from '../library/summaries'
import { Accounts } from './accounts'
import { Addresses } from './addresses'
import { Chats } from './chats'
import { Files } from './files'
import { Friendships } from './friendships'
import { GroupActions } from './groupActions'
import { GroupRecords } from './groupRecords'
import { GroupRobots } from './groupRobots'
import { Groups } from './groups'
import { Hub } from './hub'
import { LiveCards } from './liveCards'
import { Messenger } from './messenger'
import { Relays } from './relays'
import { Replies } from './replies'
import { Uploads } from './uploads'
import { Urgent } from './urgent'

/** Everything that messaging needs, put together. */
export function createMessaging(
  database: Database,
  people: People,
  { imDomain, imEtpKey, stages }: Pick<DeploymentSettings, 'imDomain' | 'imEtpKey' | 'stages'>,
  now: () => number,
) {
  const addresses = new Addresses(imDomain, stages.production.imAppKey, imEtpKey)
  const chats = new Chats(database, now)
  const groups = new Groups(database, chats, now)
  const accounts = new Accounts(database, addresses)
  // Accounts and people are looked up in different places. For groups the messenger asks `groups`
  // whether somebody may speak, not this function.
  const messenger = new Messenger(database, addresses, chats, groups, new Hub(now), (type, id) =>
    type === 'pubaccount' ? accounts.get(id) !== undefined : people.get(id) !== undefined,
  )
  // The name lookup mentions `groupRobots`, which is created further down. It must not run before
  // that line, or reading the constant would throw. An id that nobody knows is shown as it is.
  const groupRecords = new GroupRecords(
    groups,
    addresses,
    member =>
      (people.get(member) ?? groupRobots.byUserId(member) ?? digitalColleague(member))?.name ?? member,
  )
  const groupActions = new GroupActions(messenger, groupRecords)
  // The written type spares TypeScript an inference in a circle, since `groupRecords` refers back
  // to this constant.
  const groupRobots: GroupRobots = new GroupRobots(database, messenger, groupActions)
  const files = new Files(database, now)
  const library = new Library(database, files, groups, now)
  return {
    messenger,
    accounts,
    groupRecords,
    groupActions,
    groupRobots,
    urgent: new Urgent(database, messenger, now),
    replies: new Replies(database, messenger, now),
    relays: new Relays(database, messenger, now),
    liveCards: new LiveCards(database, messenger, () => people.all().map(({ id }) => String(id))),
    friendships: new Friendships(database, messenger, member => people.get(member)?.name),
    files,
    library,
    summaries: new Summaries(messenger, library, files),
    uploads: new Uploads(files, now),
  }
}

export type Messaging = ReturnType<typeof createMessaging>
