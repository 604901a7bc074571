import type { Database } from 'better-sqlite3'
import { contactPackets } from './contactPackets'
import { groupPackets } from './groupPackets'
import type { Messaging } from './index'
import type { PacketHandlers } from './packets'
import { replyPackets } from './replies'

/** Everything that clients ask over the connection besides sending and reading messages. */
export const packetHandlers = (database: Database, messaging: Messaging): PacketHandlers =>
  new Map([
    ...groupPackets(messaging.messenger, messaging.groupActions, messaging.groupRecords),
    ...contactPackets(database, messaging),
    ...replyPackets(messaging.replies, messaging.messenger),
  ])
