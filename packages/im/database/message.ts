import type { InsertResult } from './dbClient'
import type { DatabaseTools } from './host'

/** Where the full text of a long message lies. */
export interface CompleteContent {
  enable: boolean
  url: string
}

/** Stores messages; the second argument maps message ids to the full texts that are still to be fetched. */
export type InsertMessage = (
  messages: object | readonly object[],
  completeContents?: Readonly<Record<string, CompleteContent>>,
) => Promise<InsertResult | undefined>

/** Chat messages and what belongs to them. */
export const message = (_tools: DatabaseTools) => ({})
