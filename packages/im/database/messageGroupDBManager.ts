import type { DatabaseTools } from './host'

/** Categories that group conversations. */
export const messageGroupDBManager = (_tools: DatabaseTools) => ({})
