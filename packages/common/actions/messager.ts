import { action } from './action'

/** Messages that were sent on together, wherever they were found. */
export interface FoundRecord {
  id: string
  title: string
  messages: readonly object[]
  entityType?: number
  /** Where they were sent to, and by whom. */
  group?: object
  creator: { id: string; name?: string }
}

export const messagerActions = {
  /** Shows a chat record over the page, to be read. */
  openChatRecord: action<FoundRecord>(),
  /** The robots of a group, and those that it can have. `aiFlag`: only those that answer by AI. */
  openGroupRobotManager: action<{ groupId: string; aiFlag?: boolean }>(),
  /** What a robot of a group can do, and how it is set up. */
  openRobotDetail: action<{ robotUserId: string; groupId: string }>(),
}
