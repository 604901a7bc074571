import { changedCards } from './changedCards'
import { type DigestManager, createDigestManager } from './digestManager'
import { type FileManager, createFileManager } from './fileManager'
import { type GroupManager, createGroupManager } from './groups'
import {
  type NotifyManager,
  type ReceiptsManager,
  type TemplateManager,
  createNotifyManager,
  createReceiptsManager,
  createTemplateManager,
} from './messageCenter'
import { type MessageManager, createMessageManager } from './messages'
import { type ProfileManager, createProfileManager } from './profileManager'
import { type PubAccountManager, createPubAccountManager } from './pubaccounts'
import { type RosterManager, createRosterManager } from './roster'
import type { KWIMChat } from './types'

/**
 * The services of the client, one slot for each. A manager is a record of operations, and reaches the others
 * through this table.
 */
export interface ServiceManagers {
  digest: DigestManager
  file: FileManager
  group: GroupManager
  message: MessageManager
  notify: NotifyManager
  profile: ProfileManager
  pubAccount: PubAccountManager
  roster: RosterManager
  template: TemplateManager
  receipts: ReceiptsManager
}

type Together<Union> = (Union extends unknown ? (one: Union) => void : never) extends (all: infer All) => void
  ? All
  : never

/** What the managers offer, as the client object offers it to the page. */
export type ServiceOperations = Together<ServiceManagers[keyof ServiceManagers]>

/** Makes the managers. They register their hooks as they are made, and the hooks run in this order. */
export function createManagers(chat: KWIMChat): ServiceManagers {
  const cards = changedCards()
  return {
    digest: createDigestManager(chat, cards),
    file: createFileManager(chat),
    group: createGroupManager(chat),
    message: createMessageManager(chat, cards),
    notify: createNotifyManager(chat),
    profile: createProfileManager(chat),
    pubAccount: createPubAccountManager(chat),
    roster: createRosterManager(chat),
    template: createTemplateManager(chat),
    receipts: createReceiptsManager(chat),
  }
}
