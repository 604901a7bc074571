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

export const messageActions = {
  /** Shows a chat record over the page, to be read. */
  openChatRecord: action<FoundRecord>(),
}
