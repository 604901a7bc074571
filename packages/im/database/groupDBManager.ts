import type { DatabaseTools } from './host'

/** The group columns that come from the group business service. */
export const groupDBManager = (_tools: DatabaseTools) => ({})
