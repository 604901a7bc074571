import { type FileManager, createFileManager } from './fileManager'
import { type GroupManager, createGroupManager } from './groups'
import type { KWIMChat } from './types'

/**
 * The services of the client, one slot for each. A manager is a record of operations, and reaches the others
 * through this table.
 */
export interface ServiceManagers {
  file: FileManager
  group: GroupManager
}

type Together<Union> = (Union extends unknown ? (one: Union) => void : never) extends (all: infer All) => void
  ? All
  : never

/** What the managers offer, as the client object offers it to the page. */
export type ServiceOperations = Together<ServiceManagers[keyof ServiceManagers]>

/** Makes the managers. They register their hooks as they are made, and the hooks run in this order. */
export function createManagers(chat: KWIMChat): ServiceManagers {
  return {
    file: createFileManager(chat),
    group: createGroupManager(chat),
  }
}
